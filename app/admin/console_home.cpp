#include "app/admin/console_home.h"

#include "app/kit/message_state.h"

View ConsoleHome::build(Context&) const {
    return MessageState{.icon = "chart-column",
                        .title = "Vue d’ensemble",
                        .message = "Les chiffres de Tolvi ne sont pas encore disponibles dans cette version.",
                        .frame = MessageState::Frame::Outlined};
}
