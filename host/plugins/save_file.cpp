#include "host/plugins/save_file.h"

#include <QSaveFile>
#include <stdexcept>

void saveFile(const QString& path, const QByteArray& content) {
    QSaveFile file{path};
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size() || !file.commit())
        throw std::runtime_error{file.errorString().toStdString()};
}
