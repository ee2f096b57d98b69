// A window that does nothing: what any program of this kind needs at least.

#include <QApplication>
#include <QWidget>

int main(int count, char** arguments) {
    QApplication application{count, arguments};
    QWidget window;
    window.setWindowTitle("Tolvi");
    window.resize(1280, 720);
    window.show();
    return application.exec();
}
