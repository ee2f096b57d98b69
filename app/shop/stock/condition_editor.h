#pragma once

#include "app/kit/photo_picker.h"
#include "app/records/stock.h"

// What state a device is in, as it is typed in a form.
class TypedCondition {
public:
    explicit TypedCondition(FormState& form);
    void fill(const AppareilModel& device);
    DeviceCondition condition() const;  // without the photo
    std::vector<std::pair<FormField, QString>> refusals() const;

    void addDefect(const QString& text);
    void removeDefect(size_t index);

    const FormChoice<std::optional<QString>> state;
    const FormNumber battery;
    const FormChoice<std::vector<FormText>> defects;
    const FormChoice<PickedPhotos> photo;

private:
    FormState& form_;
};

struct DeviceConditionEditor {
    TypedCondition* typed;
    bool hasPhoto = false;
    View build(Context& context) const;
};
