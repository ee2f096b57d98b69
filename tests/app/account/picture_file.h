#pragma once

#include <QImage>
#include <QTemporaryDir>

#include "engine/channels/channel_names.h"
#include "engine/tasks.h"

// The picture that the user chooses among the files of this computer.
struct PictureFile {
    PictureFile() {
        QImage picture{60, 40, QImage::Format_RGB32};
        picture.fill(Qt::darkGreen);
        picture.save(path);
        answerChannel(filesChannel, [this](const QString&, const Json&, const Reply& reply) {
            reply.success(Json::array({Json(path)}));
        });
    }
    ~PictureFile() { answerChannel(filesChannel, {}); }

    const QTemporaryDir folder;
    const QString path = folder.filePath("enseigne.png");
};
