#pragma once

#include "app/core/api_client.h"
#include "engine/views/view.h"

// Photos from this computer, beside those that the service has already. They are made smaller when they are picked.

struct PickedPhotos {
    QStringList kept;             // paths on the service
    std::vector<FormPart> added;  // ready to be uploaded

    bool isEmpty() const { return kept.isEmpty() && added.empty(); }
    int count() const { return int(kept.size() + added.size()); }
};

struct PhotoPicker {
    PickedPhotos photos;
    int most = 1;
    QString label = {}, error = {};
    std::function<void(PickedPhotos photos)> onChanged;
    View build(Context& context) const;
};

// A photo of any size as it is uploaded; none when it can't be read. It takes its time: call it off the event loop.
std::optional<FormPart> photoForUpload(const QString& path);
