#pragma once

class MainWindow;
class Platform;
class QWidget;

// While it lives, every channel of the platform is answered: engine/channels/channel_names.h tells what each offers.
class Plugins {
public:
    Plugins(MainWindow& window, const Platform& platform);
    ~Plugins();
    Plugins(const Plugins&) = delete;
};

// Each of these is a plugin with a file of its own.
void answerFiles(QWidget& window);
void answerNotifications(QWidget& window);
void answerScreen(QWidget& window);
void answerSharing(QWidget& window);
void answerLinks();
void answerWindow(MainWindow& window);

// A plugin on a heavy library is a library of its own in data/, loaded by the first call on one of its channels. It
// offers this function, which takes them over.
extern "C" void answerChannels(QWidget& window);
