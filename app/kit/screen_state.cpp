#include "app/kit/screen_state.h"

#include <QDebug>

#include "app/kit/text_fields.h"

QString OldFormState::errorOf(const QString& field) const {
    const auto error = errors_.find(field);
    return error == errors_.end() ? QString{} : error->second;
}

void OldFormState::forget(const QString& field) {
    if (errors_.erase(field)) onChange_();
}

bool OldFormState::accepts(const std::vector<std::pair<QString, QString>>& refusals) {
    error_.clear();
    errors_.clear();
    for (const auto& [field, message] : refusals)
        if (!message.isEmpty()) errors_.emplace(field, message);
    focusRefused();
    onChange_();
    return errors_.empty();
}

Task<bool> OldFormState::save(std::function<Task<void>()> work) {
    if (isSaving_) co_return false;
    isSaving_ = true;
    error_.clear();
    errors_.clear();
    onChange_();
    std::exception_ptr failure;
    try {
        co_await work();
    } catch (...) {
        failure = std::current_exception();
    }
    isSaving_ = false;
    if (failure) tellWhy(failure);
    focusRefused();
    onChange_();
    co_return !failure;
}

void OldFormState::focusRefused() const {
    const auto refused = std::ranges::find_if(fields_, [this](auto& field) { return errors_.contains(field.key); });
    if (refused == fields_.end()) return;
    if (refused->control)
        refused->control->focus();
    else
        focusNextError();
}

void OldFormState::tellWhy(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const ApiException& refusal) {
        for (const auto& [key, control] : fields_)
            if (const QString message = refusal.fieldError(key); !message.isEmpty()) errors_.emplace(key, message);
        if (errors_.empty()) error_ = refusal.message;
    } catch (const JsonFailure& failure) {
        error_ = "La réponse du serveur est illisible : vérifiez si c’est enregistré avant de recommencer.";
        qWarning().noquote() << "Réponse illisible :" << failure.what();
    } catch (...) {
        error_ = "L’enregistrement a échoué. Réessayez.";
        qWarning().noquote() << "Enregistrement interrompu :" << failureText(failure);
    }
}

QString failureMessage(const std::exception_ptr& failure, const QString& otherwise) {
    try {
        std::rethrow_exception(failure);
    } catch (const ApiException& refusal) {
        return refusal.message;
    } catch (...) {
        return otherwise;
    }
}

bool isMissing(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const ApiException& refusal) {
        return refusal.statusCode == 404;
    } catch (...) {
        return false;
    }
}
