/*
 * Saving to a drive that doesn't exist must return false.
 */
#include <gtest/gtest.h>

#include "engine/save_file.h"

TEST(MissingDrive, IsToldWhenAFileIsSavedThere) { EXPECT_FALSE(trySaveFile("Q:/Factures/mars.pdf", "")); }
