#pragma once

#include "app/core/api_client.h"
#include "engine/views/field.h"

// What screens would otherwise each keep in their own way while they are shown.

// A field that shows its own refusals; one that is typed in has a control. The first one refused takes the keyboard.
struct OldFormField {
    OldFormField(const char* key, std::optional<TextControl> control = {}) : key{key}, control{std::move(control)} {}
    QString key;
    std::optional<TextControl> control;
};

// A form while it is filled in and saved. Held by a state:
//     OldFormState form_{[this] { rebuild(); }, {{"montant", amount_}, "mode"}};
class OldFormState {
public:
    // What is refused of anything else is told by the form.
    OldFormState(std::function<void()> onChange, std::vector<OldFormField> fields)
        : onChange_{std::move(onChange)}, fields_{std::move(fields)} {}

    const DateTime& begun() const { return begun_; }  // for writes that may be lost, see lost_writes.h
    bool isSaving() const { return isSaving_; }
    const QString& error() const { return error_; }
    QString errorOf(const QString& field) const;
    void forget(const QString& field);  // it is being put right

    // The program's own checks; empty messages are no refusals. True when nothing is refused.
    bool accepts(const std::vector<std::pair<QString, QString>>& refusals);

    // True once the work is done, false when it was refused: the form then says why. While one save is under way
    // another does nothing.
    Task<bool> save(std::function<Task<void>()> work);

    // The same for work that gives something: none when it was refused.
    template <class Work>
        requires(!std::same_as<std::invoke_result_t<Work>, Task<void>>)
    auto save(Work work) {
        return saveFor<typename std::invoke_result_t<Work>::value_type>(std::move(work));
    }

private:
    template <class T>
    Task<std::optional<T>> saveFor(std::function<Task<T>()> work) {
        std::optional<T> result;
        co_await save([&result, work] { return keep(work, result); });
        co_return result;
    }
    template <class T>
    static Task<void> keep(std::function<Task<T>()> work, std::optional<T>& result) {
        result = co_await work();
    }
    void tellWhy(const std::exception_ptr& failure);
    void focusRefused() const;

    const DateTime begun_ = now();
    std::function<void()> onChange_;
    std::vector<OldFormField> fields_;
    std::map<QString, QString> errors_;
    QString error_;
    bool isSaving_ = false;
};

// What to tell the user of a failure: the service's own words, or else a text of the screen.
QString failureMessage(const std::exception_ptr& failure, const QString& otherwise);

bool isMissing(const std::exception_ptr& failure);  // the service knows no such thing

// How far a list has come, when it has nothing to show yet.
struct LoadState {
    bool isLoading = false;
    QString error = {};
    bool isGone = false;  // there is no such record: another attempt is of no use
    bool operator==(const LoadState&) const = default;
};
template <class T>
LoadState loadStateOf(const Loaded<T>& list, const QString& otherwise) {
    if (list.hasData()) return {};
    if (list.isLoading) return {.isLoading = true};  // also after a failure: it is tried again
    return {.error = failureMessage(list.failure, otherwise), .isGone = isMissing(list.failure)};
}

// Whether a list is away from its top, so that small moves there don't flicker.
inline bool isScrolledAway(bool wasAway, double offset) { return offset > (wasAway ? 20 : 70); }
