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

// Every dialog opens in the folder where the last one was left.
QString& lastFolder() {
    static QString folder = QStandardPaths::writableLocation(QStandardPaths::HomeLocation);
    return folder;
}

QFileDialog* newDialog(QWidget& window, const Json& arguments) {
    auto* dialog = new QFileDialog{&window, arguments.at("title").get<QString>(), lastFolder()};
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    QStringList filters;
    for (const Json& filter : arguments.at("filters")) filters.append(nameFilter(filter));
    dialog->setNameFilters(filters);
    return dialog;
}

void open(QFileDialog* dialog, std::function<void(const QStringList& paths)> chosen) {
    QObject::connect(dialog, &QDialog::finished, [dialog, chosen = std::move(chosen)](int result) {
        lastFolder() = dialog->directory().path();
        chosen(result == QDialog::Accepted ? dialog->selectedFiles() : QStringList{});
    });
    dialog->open();
}

void chooseExisting(QWidget& window, const Json& arguments, const Reply& reply) {
    QFileDialog* dialog = newDialog(window, arguments);
    dialog->setFileMode(arguments.at("several").get<bool>() ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
    open(dialog, [reply](const QStringList& paths) {
        Json list = Json::array();
        for (const QString& path : paths) list.push_back(path);
        reply.success(list);
    });
}

void choosePlace(QWidget& window, const Json& arguments, const Reply& reply) {
    QFileDialog* dialog = newDialog(window, arguments);
    const auto name = arguments.at("name").get<QString>();
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix(QFileInfo{name}.suffix());
    dialog->selectFile(name);
    open(dialog, [reply](const QStringList& paths) { reply.success(paths.isEmpty() ? Json() : Json(paths.first())); });
}

}  // namespace

void answerFiles(QWidget& window) {
    const auto in = [&window](auto choose) {
        return [&window, choose](const Json& arguments, const Reply& reply) { choose(window, arguments, reply); };
    };
    answerMethods(filesChannel, {{"open", in(chooseExisting)}, {"save", in(choosePlace)}});
}
