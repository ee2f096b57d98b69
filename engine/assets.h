#pragma once

// The fonts and icons that ship with the program are resources, under :/fonts and :/icons. Texts make the fonts known
// by themselves; code that names a family to Qt directly calls this before.
void useAssets();
