// People with weak eyes set the desktop to large letters.
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QAbstractButton>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>

/// Empty where all fit.
static QString cutWords(const QWidget *area)
{
    QStringList cut;
    for (const QWidget *widget : area->findChildren<QWidget *>()) {
        // Both stay empty for other kinds of widgets, and the check below passes over these.
        QString words;
        QSize wanted;
        if (const auto *label = qobject_cast<const QLabel *>(widget)) {
            words = label->text();
            // A label that wraps fits its width by design, so only the height it needs at its
            // present width counts.
            wanted = label->wordWrap() ? QSize(0, label->heightForWidth(label->width())) : label->sizeHint();
        } else if (const auto *button = qobject_cast<const QAbstractButton *>(widget)) {
            words = button->text();
            wanted = button->fontMetrics().size(Qt::TextShowMnemonic, words);
            if (!button->icon().isNull())
                wanted.rwidth() += button->iconSize().width();
        } else if (qobject_cast<const QLineEdit *>(widget)) {
            words = QStringLiteral("a field");
            // A field scrolls its text sideways, so it must only be tall enough for one line.
            wanted = { 0, widget->fontMetrics().height() };
        }
        if (widget->isVisible() && !words.isEmpty() && !QRect(QPoint(), widget->size()).contains(QRect(QPoint(), wanted)))
            cut.append(words);
    }
    return cut.join(QLatin1Char('\n'));
}

TEST_F(WindowTest, dialogsHaveRoomForLargeLetters)
{
    const QFont usual = QApplication::font();
    QFont large = usual;
    constexpr double Times = 1.6;
    // A font is sized in pixels or in points, and pixelSize() is -1 for the latter. Ten points
    // become sixteen.
    if (large.pixelSize() > 0)
        large.setPixelSize(qRound(large.pixelSize() * Times));
    else
        large.setPointSizeF(large.pointSizeF() * Times);
    QApplication::setFont(large);
    for (const int id : KxShellDialogFactory::dialogs()) {
        IShellDialog *dialog = nullptr;
        prepareTestAnswers({ 1 });
        // A dialog that can't be made with these arguments is passed over and not counted as a
        // failure.
        if (FAILED(KxShellDialogFactory::newDialog(id, window, static_cast<IKPresentation *>(second), nullptr, nullptr, nullptr, &dialog)))
            continue;
        // Before it is shown and laid out, its parts aren't visible and would be skipped.
        dialog->widget()->show();
        QCoreApplication::processEvents();
        EXPECT_EQ("", cutWords(dialog->widget()).toStdString()) << qPrintable(dialog->widget()->windowTitle());
        static_cast<QDialog *>(dialog->widget())->reject();
        dialog->Release();
    }
    prepareTestAnswers({});
    // The font belongs to the whole application, so later tests would inherit the large one.
    QApplication::setFont(usual);
}
