#pragma once

#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/kit/badges.h"
#include "app/kit/cards.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "app/kit/toast.h"

// The headers that nearly every screen needs: the kit, the ways to other screens, and the session.
