#pragma once

#include "app/kit/form.h"

// Photos from this computer, beside those that the service has already. They are made smaller when they are picked.

struct PickedPhotos {
    QStringList kept;             // paths on the service
    std::vector<FormPart> added;  // ready to be uploaded

    bool isEmpty() const { return kept.isEmpty() && added.empty(); }
    int count() const { return int(kept.size() + added.size()); }
};

inline constexpr int usualPhotoWidth = 1200;

struct PhotoPicker {
    FormChoice<PickedPhotos> photos;
    int most = 1;
    QString label = {}, help = {};
    int greatestWidth = usualPhotoWidth;
    View build(Context& context) const;
};

// Uploads the photos that are new, and gives the paths of all. Photos that have arrived aren't sent again after a
// failure.
Task<QStringList> uploadAdded(FormChoice<PickedPhotos> photos, std::function<Task<QString>(FormPart photo)> upload);

// --- for forms that show a photo in their own way

// None when the user changes their mind. What isn't a photo is told.
Task<std::optional<FormPart>> choosePhoto(Context from, int greatestWidth = usualPhotoWidth);

// Or in two steps: the paths of the files that are chosen, and the first `most` photos among them.
Task<Json> choosePhotoFiles(Context from, bool isSeveral = false);
Task<std::vector<FormPart>> readPhotos(Context from, Json paths, int most, int greatestWidth);

// What is chosen in the system's dialog for files of any kind. It is told when there is none.
Task<Json> chooseFiles(Context from, Json question);

// One of several, with a cross that takes it away.
struct RemovablePhoto {
    View photo;
    QString label;  // of the cross
    std::function<void()> onRemove;
    View build(Context& context) const;
};
View serviceThumbnail(const QString& path);

// A picked photo, before the service has it. It takes all the room there is in a direction given as 0.
struct PickedPhoto {
    QByteArray bytes;
    double width = 0, height = 0;
    Corners radius = 8;
    class State;
    static OpenedPart open();
};
