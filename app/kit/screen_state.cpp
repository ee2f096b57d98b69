/*
 * Reads a stored failure by throwing it again and catching it by type; the pointer must not be
 * null, as rethrowing a null one is undefined.
 */
#include "app/kit/screen_state.h"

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
