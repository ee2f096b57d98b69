#pragma once

#include <QThreadPool>

// For work off the event loop that has threads of its own, as a rule a single one: it does all in the order asked for.
class OwnThreads final : public QThreadPool {
public:
    explicit OwnThreads(int most = 1);
    ~OwnThreads() override;
};

// For all other work. Qt's own pool is kept free of it: whatever paints a large translucent area on the event loop
// shares it out there, and waits until all before it is done.
QThreadPool& workThreads();

// Waits until all of it is done. The program ends only after that, since files may still be written and pictures read.
void finishWork();
