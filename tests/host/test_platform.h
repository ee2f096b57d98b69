/*
 * Answers a program's questions to the system from plain fields, so a test sets these before it
 * hands the object over. Requests that would change something are only noted in steps, in the
 * order they came.
 */
#pragma once

#include <string>
#include <vector>

#include "host/platform.h"

// A system that answers what a test sets, and notes what it was asked to do.
struct TestPlatform : Platform {
    bool hasParentConsole = true, isUnderDebugger = false;
    bool isInstalled = false;
    double dpi = 96;
    QByteArrayList arguments{"tolvi"};
    std::vector<std::string> steps;
    // Empty until followTheme has been called. After that a test calls it to play a change of
    // theme.
    std::function<void(bool isDark)> themeChanged;

    bool attachToParentConsole() override {
        steps.push_back("attach console");
        return hasParentConsole;
    }
    bool isDebugged() const override { return isUnderDebugger; }
    void openConsole() override { steps.push_back("open console"); }
    void startWindowing() override { steps.push_back("start windowing"); }
    QByteArrayList commandLine() const override { return arguments; }
    double dpiAt(QPoint) const override { return dpi; }
    // The object that follows is ignored, so the callback stays even after that object is gone.
    void followTheme(QObject*, std::function<void(bool)> changed) override { themeChanged = std::move(changed); }
    bool takesInstallers() const override { return isInstalled; }
};
