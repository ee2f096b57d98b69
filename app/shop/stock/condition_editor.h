#pragma once

#include "app/kit/defects_field.h"
#include "app/kit/photo_picker.h"
#include "app/records/stock.h"

// The condition of a device, as it is typed in a form.
class TypedCondition {
public:
    explicit TypedCondition(FormState& form);
    void fill(const AppareilModel& device);
    DeviceCondition condition() const;  // without the photo
    std::vector<std::pair<FormField, QString>> refusals() const;

    const FormChoice<std::optional<QString>> state;
    const FormNumber battery;
    const TypedDefects defects;
    const FormChoice<PickedPhotos> photo;
};

struct DeviceConditionEditor {
    TypedCondition* typed;
    bool hasPhoto = false;
    View build(Context& context) const;
};
