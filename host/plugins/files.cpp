#include <QFileDialog>
#include <QStandardPaths>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"

namespace {

QString nameFilter(const Json& filter) {
    QStringList patterns;
    for (const Json& extension : filter.at("extensions")) patterns.append("*." + extension.get<QString>());
    return filter.at("name").get<QString>() + " (" + patterns.join(' ') + ")";
}

// A dialog opens in the folder where the last one of its kind was left, and the first where the system keeps such
// files.
QString& lastFolder(const QString& kind) {
    static const auto folder = [](auto location) { return QStandardPaths::writableLocation(location); };
    static QHash<QString, QString> folders{{"photos", folder(QStandardPaths::PicturesLocation)},
                                           {"documents", folder(QStandardPaths::DocumentsLocation)}};
    return folders[kind];
}

void choose(QWidget& window, const Json& arguments, const Reply& reply) {
    const auto kind = arguments.at("kind").get<QString>();
    auto* dialog = new QFileDialog{&window, arguments.at("title").get<QString>(), lastFolder(kind)};
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(arguments.at("several").get<bool>() ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
    QStringList filters;
    for (const Json& filter : arguments.at("filters")) filters.append(nameFilter(filter));
    dialog->setNameFilters(filters);
    QObject::connect(dialog, &QDialog::finished, [dialog, kind, reply](int result) {
        lastFolder(kind) = dialog->directory().path();
        Json paths = Json::array();
        if (result == QDialog::Accepted)
            for (const QString& path : dialog->selectedFiles()) paths.push_back(path);
        reply.success(paths);
    });
    dialog->open();
}

}  // namespace

void answerFiles(QWidget& window) {
    answerMethods(
        filesChannel,
        {{"open", [&window](const Json& arguments, const Reply& reply) { choose(window, arguments, reply); }}});
}
