/*
 * Covers its parent with two buttons and, beside them, a gallery of designs above the recent
 * files. The buttons look up their command by name at each click, while showEvent() makes both
 * lists anew from the commands of the main window. arrange() then fits the page to the parent and
 * shares out the height, at each showing and, through an event filter, whenever the parent is
 * resized.
 */
#include "vyn/shell/window/start_page.h"

#include "core/app/command/commands.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/style/skin.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "vyn/ui/galleries/design/design_gallery.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QPainter>
#include <QPushButton>

// 984 before scaling: the 24 are the left margin of the designs, which arrange() takes off again
// to get the 960 left for the gallery.
constexpr int WidthOfChoices = 24 + 5 * 192;

KxStartPage::KxStartPage(KxMainWindow *window, QWidget *parent)
    : QWidget(parent)
    , m_window(window)
{
    auto *row = new QHBoxLayout(this);
    auto *column = new QVBoxLayout;
    row->setContentsMargins(px(32), px(36), px(32), px(24));
    row->setSpacing(px(16));
    column->setSpacing(px(8));
    // The lambda keeps the bare pointer to the name, so only string literals may be passed.
    const auto add = [&](const QString &text, const char *name) {
        auto *button = new QPushButton(text, this);
        button->setMinimumSize(px(170), px(34));
        column->addWidget(button);
        connect(button, &QPushButton::clicked, this, [this, name] {
            if (KCommand *command = m_window->commands()->findCommand(QLatin1String(name)))
                command->trigger();
        });
        return button;
    };
    add(tr("&New Presentation"), "NewBlankFile")->setDefault(true);
    add(tr("&Open..."), "OpenFile");
    column->addStretch(1);
    row->addLayout(column);
    row->addLayout(m_choices = new QVBoxLayout, 100);
    row->addStretch(1);
    parent->installEventFilter(this);
}

void KxStartPage::showEvent(QShowEvent *event)
{
    // Both are QPointers and become null here, so a command that is not found leaves null behind
    // and arrange() can test for it.
    delete m_designs;
    delete m_recent;
    if (auto *designs = qobject_cast<KGalleryCommand *>(m_window->commands()->findCommand(QStringLiteral("NewFromTemplateGallery")))) {
        designs->beforePopup();
        m_designs = designs->createExtendedWidget(this);
        m_designs->setContentsMargins(px(24), 0, 0, 0);
        m_designs->setMaximumWidth(px(WidthOfChoices));
        m_choices->addWidget(m_designs);
        m_designs->show();
    }
    if (KCommand *recent = m_window->commands()->findCommand(QStringLiteral("RecentFiles"))) {
        m_recent = recent->requestWidget(this, KCommand::ExtendedWidget);
        m_choices->addWidget(m_recent, 1);
        m_recent->setMaximumWidth(px(WidthOfChoices));
        m_recent->show();
    }
    arrange();
    QWidget::showEvent(event);
}

void KxStartPage::arrange()
{
    setGeometry(parentWidget()->rect());
    const auto *view = m_designs ? m_designs->findChild<KGalleryView *>() : nullptr;
    if (!view)
        return;
    constexpr int Buttons = 170 + 3 * 32, Files = 260, Least = 170;
    const int wanted = view->heightForWidth(qMin(px(WidthOfChoices - 24), width() - px(Buttons))) + px(8);
    // Unscaled, a page 800 high leaves 540 beside the files: a gallery that wants 400 gets 400,
    // one that wants 700 gets 540. At a height of 400 only 140 would be left, and it gets 170. The
    // inner qMax() keeps the upper bound from falling below the lower one.
    m_designs->setFixedHeight(qBound(px(Least), height() - px(Files), qMax(px(Least), wanted)));
}

bool KxStartPage::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == parentWidget() && event->type() == QEvent::Resize)
        arrange();
    return QWidget::eventFilter(watched, event);
}

void KxStartPage::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), KAppSkin::instance()->colors().surface);
}
