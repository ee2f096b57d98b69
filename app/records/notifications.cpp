/*
 * Ties a notification's JSON keys to its members, cutting the source's class name to its last part
 * on the way.
 */
#include "app/records/notifications.h"

namespace {

// A name without a backslash is a single part and comes back whole.
QString lastName(const Json& name) { return jsonText(name).section('\\', -1); }  // of App\Models\Commande
bool isThere(const Json&) { return true; }

}  // namespace

Fields NotificationRecord::fields() const {
    return {"NotificationRecord",
            {{"id", id, looseWholeNumber},
             {"titre", titre, jsonText},
             {"message", message, jsonText},
             {"type", type, jsonText},
             {"source_type", sourceType, lastName},
             {"source_id", sourceId, looseWholeNumber},
             {"date_lecture", estLue, isThere},
             {"created_at", creeLe, looseDate}}};
}
