#include <QApplication>
#include <QMainWindow>

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    QMainWindow window;
    window.setWindowTitle("Quvero");
    window.resize(1366, 768);
    window.show();
    return QApplication::exec();
}
