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

// What nearly every screen is made of, the ways to others, and who is signed in.
