#pragma once

// Qt dates a key when it reads it, be it long after it was pressed because the program was busy. From now on keys tell
// when they were pressed.
void dateKeysWhenPressed();
