#include "host/desktop_platform.h"
#include "host/program.h"

int main(int count, char** arguments) {
    DesktopPlatform platform{count, arguments};
    return runProgram(platform, openApplicationLibrary);
}
