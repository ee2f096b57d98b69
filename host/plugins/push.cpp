#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"

// Push messages rest on a phone's services, which a desktop doesn't have.
void answerPush() { answerMethods(pushChannel, {}); }
