#pragma once

// The fonts and icons that ship with the program are resources, under :/fonts and :/icons. Texts load the fonts by
// themselves; code that names a family to Qt directly calls this before.
void loadFonts();
