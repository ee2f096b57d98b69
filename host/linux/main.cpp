#include <dlfcn.h>
#include <fontconfig/fontconfig.h>

#include <filesystem>
#include <thread>

#include "host/desktop_platform.h"
#include "host/program.h"

namespace {

void loadApplication() {
    // Without the link, the application is loaded only when it is its turn.
    std::error_code failure;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", failure);
    dlopen((program.parent_path() / "data/app.so").c_str(), RTLD_LAZY);
}

}  // namespace

int main(int count, char** arguments) {
    // Half of the start is reading the application's libraries and the system's fonts. Neither needs the other, nor the
    // window system, which starts meanwhile.
    const std::jthread application{loadApplication}, fonts{FcInit};
    DesktopPlatform platform{count, arguments};
    return runProgram(platform, openApplicationLibrary);
}
