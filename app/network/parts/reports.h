#pragma once

#include "engine/views/view.h"

// What users tell those who look after the network: what is wrong with somebody, or with a listing.
Task<void> openAccountReport(Context from, qint64 user, QString name);
Task<void> openListingReport(Context from, qint64 listing);
