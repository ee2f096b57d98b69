#pragma once

#include "app/core/api_client.h"
#include "engine/views/view.h"

// Photos from this computer, beside those that the service has already. They are made smaller when they are picked.

struct PickedPhotos {
    QStringList kept;             // paths on the service
    std::vector<FormPart> added;  // ready to be uploaded

    bool isEmpty() const { return kept.isEmpty() && added.empty(); }
};

struct PhotoPicker {
    PickedPhotos photos;
    int most = 1;
    QString label = {}, error = {};
    std::function<void(PickedPhotos photos)> onChanged;
    View build(Context& context) const;
};
