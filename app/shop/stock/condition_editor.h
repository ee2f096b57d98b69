#pragma once

#include "app/core/api_client.h"
#include "app/kit/photo_picker.h"
#include "app/records/stock.h"
#include "engine/views/field.h"

// What state a device is in, as it is typed. Held by the form around.
struct TypedCondition {
    std::optional<QString> state;
    TextControl battery;
    std::vector<TextControl> defects;
    PickedPhotos photo;

    static TypedCondition of(const AppareilModel& device);
    DeviceCondition condition() const;  // without what is no battery level, and without the photo
    QString batteryError() const;       // empty for a good level, and for none
};

struct DeviceConditionEditor {
    std::shared_ptr<TypedCondition> typed;
    std::function<void()> onChanged;
    std::function<QString(const QString& field)> errorOf = {};
    bool hasPhoto = false;
    View build(Context& context) const;
};
