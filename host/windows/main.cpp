#include "host/desktop_platform.h"
#include "host/program.h"

int main(int count, char** arguments) {
    // Draws the program's own fonts in all their weights and takes them into PDF files. Windows' way does neither.
    qputenv("QT_QPA_PLATFORM", "windows:fontengine=freetype");
    DesktopPlatform platform{count, arguments};
    return runProgram(platform, openApplicationLibrary);
}
