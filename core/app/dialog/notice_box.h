#pragma once
#include <QMessageBox>

#include <vector>

/// A box with buttons that say what they do, markup, or something to tick. Its text is the program's own: what comes from
/// files goes into zMessageBox.
struct KNoticeBox {
    QString title, text; ///< no title: the program's name
    struct Button {
        QString text;
        int answer;
    };
    std::vector<Button> buttons; ///< the first is the default
    int closed = 0; ///< the answer of who closes it otherwise, or isn't there
    QString tick {}; ///< empty: nothing to tick
    bool isTicked = false; ///< answer
    QMessageBox::Icon sign = QMessageBox::Warning;

    int ask();
};
