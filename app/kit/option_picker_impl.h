/*
 * Lets one dialog without templates serve pickers of any value type: the values travel as std::any
 * and are cast back when one is chosen. pickOption wraps the whole picker on the way in, lists and
 * callbacks alike, and unwraps the answer on the way out. OptionSelectField hands its texts to the
 * untyped SelectField and, when that is opened, starts choose, which awaits pickOption and reports
 * the result through onChanged.
 */
#pragma once

// The template bodies of option_picker.h: they hand everything on without its type, and give it back with it.

namespace option_picker {

template <class T>
AnyOption untyped(PickerOption<T> option) {
    return {std::move(option.value), option.label, option.subtitle};
}
template <class T>
PickerOption<T> typed(AnyOption option) {
    // Throws std::bad_any_cast when the value holds another type, so the option has to come from
    // an untyped call with the same T.
    return {std::any_cast<T>(std::move(option.value)), option.label, option.subtitle};
}

template <class T>
std::vector<AnyOption> untyped(std::vector<PickerOption<T>> options) {
    std::vector<AnyOption> result;
    result.reserve(options.size());
    for (PickerOption<T>& option : options) result.push_back(untyped(std::move(option)));
    return result;
}
template <class T>
std::optional<AnyOption> untyped(std::optional<PickerOption<T>> option) {
    return option ? std::optional{untyped(std::move(*option))} : std::nullopt;
}
// Awaits a typed answer and wraps it. The overload of untyped follows from T: a list for search,
// an optional for add and contacts.
template <class T>
auto untypedLater(Task<T> task) -> Task<decltype(untyped(std::declval<T>()))> {
    co_return untyped(co_await std::move(task));
}

template <class T>
AnyPicker untyped(Picker<T> picker) {
    // A field added to Picker has to be copied here as well, or the dialog never gets it.
    AnyPicker result{picker.title, untyped(std::move(picker.options)), picker.searchHint};
    // An empty callback stays empty. Wrapped in a lambda it would count as present, and calling it
    // would throw std::bad_function_call.
    if (picker.search)
        result.search = [search = picker.search](QString text) { return untypedLater(search(std::move(text))); };
    if (picker.add) result.add = [add = picker.add](QString text) { return untypedLater(add(std::move(text))); };
    if (picker.addAsTyped)
        result.addAsTyped = [add = picker.addAsTyped](QString text) { return untypedLater(add(std::move(text))); };
    if (picker.contacts) result.contacts = [contacts = picker.contacts] { return untypedLater(contacts()); };
    result.addLabel = picker.addLabel;
    result.addFailure = picker.addFailure;
    result.whenEmpty = picker.whenEmpty;
    return result;
}

template <class T>
Task<void> choose(Context from, Picker<T> picker, std::function<void(const PickerOption<T>&)> onChanged) {
    const auto option = co_await pickOption(from, std::move(picker));
    // The dialog may outlast the screen that opened it; then the choice is dropped without a call
    // to onChanged.
    if (!option || !from.isShown()) co_return;
    noteEntry(from);
    onChanged(*option);
}

}  // namespace option_picker

template <class T>
Task<std::optional<PickerOption<T>>> pickOption(Context from, Picker<T> picker) {
    auto option = co_await pickAnyOption(std::move(from), option_picker::untyped(std::move(picker)));
    if (!option) co_return std::nullopt;
    co_return option_picker::typed<T>(std::move(*option));
}

template <class T>
View OptionSelectField<T>::build(Context& context) const {
    // The field counts as empty only when there are no options and no search, add or contacts to
    // bring one. addAsTyped alone doesn't change that.
    SelectField field{.label = label,
                      .placeholder = placeholder,
                      .emptyText = emptyText,
                      .isEmpty = picker.options.empty() && !picker.search && !picker.add && !picker.contacts,
                      .isLoading = isLoading,
                      .loadError = loadError,
                      .onRetry = onRetry,
                      .error = error,
                      .onCleared = onCleared,
                      .entry = entry};
    if (selected) field.selected = {{}, selected->label, selected->subtitle};
    // Keeps a copy of the field, because the handler can run after this one is gone. It is shared,
    // so copying the handler doesn't copy the options.
    field.onOpen = [context, shown = std::make_shared<const OptionSelectField>(*this)] {
        Picker<T> picker = shown->picker;
        if (picker.title.isEmpty()) picker.title = shown->label;
        start(option_picker::choose(context, std::move(picker), shown->onChanged));
    };
    if (isLoading && !picker.search) field.onOpen = [] {};  // the focus may already come here
    return field;
}
