#include <QApplication>

/// Starts the program and runs it until the user quits; called by the launcher.
int xmain(int argc, char **argv, void *)
{
    QApplication application(argc, argv);
    QWidget window;
    window.setWindowTitle(QStringLiteral("vyn"));
    window.show();
    return application.exec();
}
