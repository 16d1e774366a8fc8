/*
 * Builds the about box from scratch for each call and shows it modally. The widgets are children
 * of a dialog on the stack, so they go away with it when the function returns.
 */
#include "core/app/dialog/about_box.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/runtime/dirs.h"
#include "core/runtime/product.h"

#include <QCoreApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFontInfo>
#include <QGridLayout>
#include <QLabel>

void showAboutBox(QWidget *parent, const QString &what)
{
    QDialog box(parent);
    box.setWindowTitle(QCoreApplication::translate("AboutBox", "About %1").arg(zrt::product::name()));
    auto *sign = new QLabel(&box);
    sign->setPixmap(KApplication::loadIcon(QStringLiteral("vynmain")).pixmap(px(72), px(72)));
    const auto line = [&box](const QString &text, double size) {
        auto *label = new QLabel(text, &box);
        QFont font = label->font();
        // QFont::pointSizeF() gives -1 for a font set in pixels, while QFontInfo reports the
        // points in use. With 9 points and a factor of 1.8 the name gets 16.2.
        font.setPointSizeF(QFontInfo(font).pointSizeF() * size); // its own size may be in pixels
        label->setFont(font);
        // Who reports a fault copies them.
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
        return label;
    };
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok, &box);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &box, &QDialog::accept);

    auto *grid = new QGridLayout(&box);
    grid->setContentsMargins(px(28), px(28), px(28), px(20));
    grid->setHorizontalSpacing(px(24));
    grid->setVerticalSpacing(px(6));
    // Spans the three text rows, aligned to the top so that it stays level with the name.
    grid->addWidget(sign, 0, 0, 3, 1, Qt::AlignTop);
    grid->addWidget(line(zrt::product::name(), 1.8), 0, 1);
    grid->addWidget(line(QCoreApplication::translate("AboutBox", "Version %1").arg(zrt::info::version()), 1), 1, 1);
    grid->addWidget(line(what, 1), 2, 1);
    // Row 3 holds no widget; its minimum height sets the button apart from the text.
    grid->setRowMinimumHeight(3, px(20));
    grid->addWidget(buttons, 4, 0, 1, 2);
    // Ties the dialog to the size its contents ask for, so the user can't resize it.
    grid->setSizeConstraint(QLayout::SetFixedSize);
    runModal(&box);
}
