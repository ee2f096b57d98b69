#include "host/desktop_platform.h"
#include "host/program.h"

int main(int count, char** arguments) {
    // FreeType draws the program's own fonts in all their weights and embeds them in PDF files. Windows' own engine
    // does neither.
    qputenv("QT_QPA_PLATFORM", "windows:fontengine=freetype");
    DesktopPlatform platform{count, arguments};
    return runProgram(platform, openApplicationLibrary);
}
