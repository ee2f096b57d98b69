#pragma once

#include <any>

#include "app/kit/adaptive_sheet.h"
#include "app/kit/form.h"

// Choosing one of many records: a field that shows the choice, and the dialog it opens, which filters as one types.

template <class T>
struct PickerOption {
    T value;
    QString label, subtitle = {};
};

template <class T>
struct Picker {
    using Option = PickerOption<T>;

    QString title;
    std::vector<Option> options;
    QString searchHint = "Rechercher…";

    // On the service, instead of filtering the options: only the newest answer counts. Without options it begins there.
    std::function<Task<std::vector<Option>>(QString text)> search = {};

    // Makes a record of what was typed, or lets the user complete it. With a label it has a button of its own.
    std::function<Task<std::optional<Option>>(QString text)> add = {};
    QString addLabel = {};
    QString addFailure = "L’ajout a échoué.";                                  // told when nobody says why
    std::function<Task<std::optional<Option>>(QString text)> addAsTyped = {};  // instead, where the text is enough

    std::function<View(const QString& typed)> whenEmpty = {};  // instead of the usual words

    std::function<Task<std::optional<Option>>()> contacts = {};  // from the address book, where there is one
};

template <class T>
Task<std::optional<PickerOption<T>>> pickOption(Context from, Picker<T> picker);

template <class T>
struct OptionSelectField {
    QString label;
    Picker<T> picker;  // its title is the label when it has none
    std::optional<PickerOption<T>> selected = {};
    QString placeholder = {};
    QString emptyText = {};  // when there is nothing to choose from
    bool isLoading = false;  // a picker that searches can be opened all the same
    QString loadError = {};
    std::function<void()> onRetry = {};
    QString error = {};  // of the choice
    std::function<void(const PickerOption<T>& option)> onChanged;
    std::function<void()> onCleared = {};  // where there may be none
    FormField entry = {};
    View build(Context& context) const;
};

// --- without a type: the field itself, and the dialog for values of any kind

struct SelectField {
    QString label;
    std::optional<PickerOption<Nothing>> selected = {};
    QString placeholder = {}, emptyText = {};
    bool isEmpty = false, isLoading = false;
    QString loadError = {};
    std::function<void()> onRetry = {};
    QString error = {};
    std::function<void()> onOpen, onCleared = {};
    FormField entry = {};
    View build(Context& context) const;
};

using AnyOption = PickerOption<std::any>;
using AnyPicker = Picker<std::any>;
Task<std::optional<AnyOption>> pickAnyOption(Context from, AnyPicker picker);

#include "app/kit/option_picker_impl.h"
