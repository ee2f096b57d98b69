#pragma once

#include "app/kit/list_page.h"

// Every device that the shop ever held, found by its number, for a wide window.
ListPage deviceParkPage(const Context& context);
