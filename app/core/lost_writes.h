#pragma once

#include "app/core/api_client.h"

// The path where a record whose answer was lost is being looked for, as "/ventes"; empty otherwise. The search takes a
// while, and the user who waits for it is told.
extern const Provider<QString> soughtRecordProvider;

// --- what can be told of a write that has failed

Task<std::optional<ApiException>> lossOf(Task<void> write);  // none when it was done

ApiException notKnownYet();                     // as long as no look at the service succeeds
ApiException beforeSending(ApiException look);  // this look had to come first: nothing was sent
ApiException withoutEffect(ApiException loss);  // a look has shown that nothing was done
