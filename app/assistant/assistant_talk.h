#pragma once

#include "app/records/assistant.h"
#include "engine/views/scroll.h"

// The talk so far, as the page shows it.

inline constexpr auto assistantName = "Yova";

struct Exchange {
    ReponseAssistant said;
    DateTime time = now();
};

struct AssistantTalk {
    std::vector<Exchange> exchanges;
    bool isAnswering = false;
    ScrollControl scroll = {};
    View build(Context& context) const;
};
