#pragma once

#include "app/core/api_client.h"

// What can be told of a write that has failed.

Task<std::optional<ApiException>> lossOf(Task<void> write);  // none when it was done

ApiException notKnownYet();                     // as long as no look at the service succeeds
ApiException beforeSending(ApiException look);  // this look had to come first: nothing was sent
ApiException withoutEffect(ApiException loss);  // a look has shown that nothing was done
