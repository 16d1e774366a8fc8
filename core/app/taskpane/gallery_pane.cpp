/*
 * Turns a gallery of the ribbon into a pane that stays open. The command looks up the ribbon's
 * gallery by its id, clones it and gives the clone to a GalleryPane, which stacks a heading, the
 * gallery and rows of further commands. From then on idle events keep the pane up to date: they
 * update the clone first, then its menu entries, then whether the content is enabled. The further
 * commands are not cloned; the pane asks the ribbon's own ones for widgets.
 */
#include "core/app/taskpane/gallery_pane.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/commands.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/ribbon/menu.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"

#include <QCheckBox>
#include <QCoreApplication>
#include <QLabel>
#include <QVBoxLayout>

namespace {

/// Keeps the gallery true: in the ribbon it is refreshed when it opens.
class GalleryPane : public QWidget {
public:
    GalleryPane(KGalleryCommand *gallery, const QString &heading, const QVector<KCommand *> &below, const QString &belowHeading, QWidget *parent)
        : QWidget(parent)
        , m_gallery(gallery)
    {
        // As a child of the pane the clone is deleted together with it.
        gallery->setParent(this);
        // A pane has no moment of opening like a drop-down, so this is called once here and again
        // whenever the window becomes active.
        gallery->beforePopup();
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->setSpacing(0);
        addHeading(column, heading);
        // As many entries for a row as the pane has room for; lists stay lists.
        if (gallery->dataSource() && gallery->dataSource()->columns() > 1)
            gallery->dataSource()->setColumns(0);
        QWidget *content = gallery->createExtendedWidget(this);
        if (auto *view = qobject_cast<KGallery *>(content))
            view->setGalleryViewWidth(px(300));
        column->addWidget(content, 1);
        m_content = content;
        if (!below.isEmpty())
            addBelow(column, below, belowHeading);
        // Idle events use m_content without a check, so the pane signs up only after that is set.
        KApplication::idleService()->add(this, true);
    }

private:
    void addBelow(QVBoxLayout *column, const QVector<KCommand *> &below, const QString &heading)
    {
        addHeading(column, heading);
        auto *rows = new QGridLayout;
        column->addLayout(rows);
        rows->setContentsMargins(px(12), px(8), px(12), px(12));
        // The empty third column takes the spare width, so the two places of a row stay together
        // at the left.
        rows->setColumnStretch(2, 1);
        int next = 0; // two places in a row; what is wider than one takes both
        for (KCommand *command : below) {
            QWidget *widget = command->requestWidget(this, KCommand::PocketWidget);
            // The form is set before sizeHint() is asked, since that width decides how many places
            // the widget takes.
            if (auto *item = dynamic_cast<KRibbonItem *>(widget))
                item->setItemForm(KItemForm::Medium);
            // Labels stand in line, with their fields and alone; only buttons stand beside each other.
            const bool isWide = widget->sizeHint().width() > px(136) || !qobject_cast<KToolButton *>(widget);
            // A wide widget must begin a row. If one button stands alone, next is 1 and becomes 2:
            // the wide one goes to row 1, column 0, the place beside the button stays empty, and
            // next goes on to 4.
            next += isWide && next % 2;
            QWidget *place = widget;
            if (qobject_cast<QCheckBox *>(widget)) {
                place = new QWidget(this);
                auto *line = new QHBoxLayout(place);
                line->setContentsMargins(px(3), 0, 0, 0);
                line->addWidget(widget);
            }
            rows->addWidget(place, next / 2, next % 2, 1, isWide ? 2 : 1, Qt::AlignLeft);
            next += isWide ? 2 : 1;
        }
    }
    void addHeading(QVBoxLayout *column, const QString &text)
    {
        // Without a text there is no label, so no blank strip is left above the content.
        if (text.isEmpty())
            return;
        // The text itself is the key of the translation, looked up when the label is made.
        auto *label = new QLabel(QCoreApplication::translate("vynostrel", text.toUtf8().constData()), this);
        label->setContentsMargins(px(12), px(10), px(12), px(4));
        column->addWidget(label);
    }
    /// Below the entries.
    void refreshMenu()
    {
        // Rebuilding the menu on each idle event would be wasteful, so it happens only if an entry
        // has come, gone or changed its visibility. The first comparison is with an empty list, so
        // a gallery with entries updates its menu once at the start.
        QVector<bool> shown;
        for (int i = 0; i < m_gallery->count(); ++i) {
            m_gallery->subCommand(i)->instantUpdate();
            shown.append(m_gallery->subCommand(i)->isVisible());
        }
        auto *menu = findChild<KMenuWidget *>();
        if (menu && shown != m_shownCommands)
            menu->updateItems();
        m_shownCommands = shown;
    }
    bool event(QEvent *event) override
    {
        if (dynamic_cast<KIdleEvent *>(event)) {
            m_gallery->instantUpdate();
            refreshMenu();
            m_content->setEnabled(m_gallery->isEnabled());
        }
        // A dialog or another program may have made new entries.
        if (event->type() == QEvent::WindowActivate)
            m_gallery->beforePopup();
        // A choice closes drop-downs, but not this.
        if (int(event->type()) == ClosePopupEvent)
            return event->accept(), true;
        return QWidget::event(event);
    }
    KGalleryCommand *m_gallery;
    QWidget *m_content;
    // Visibility of the gallery's subcommands at the last idle event, by index.
    QVector<bool> m_shownCommands;
};

}

// Gives null if there is no main window, or if the id names no command or one that is not a
// gallery.
QWidget *KxGalleryPaneCommand::createExtendedWidget(QWidget *parent)
{
    const KCommands *commands = mainWindow() ? mainWindow()->commands() : nullptr;
    KCommand *source = commands ? commands->findCommand(m_gallery) : nullptr;
    // A copy: the drop-down of the ribbon fills and empties its own entries.
    auto *copy = source ? qobject_cast<KGalleryCommand *>(source->clone(mainWindow(), nullptr)) : nullptr;
    QVector<KCommand *> below;
    for (const QString &id : m_below.split(QLatin1Char(' '), Qt::SkipEmptyParts)) {
        // A copy exists only if commands does, so testing it guards that pointer too. Ids that are
        // not found are left out.
        if (KCommand *command = copy ? commands->findCommand(id) : nullptr)
            below.append(command);
    }
    return copy ? new GalleryPane(copy, m_heading, below, m_belowHeading, parent) : nullptr;
}

// Each property of this class has to be passed on here, or a clone would lack it. A target of
// another class gets only what the base copies.
void KxGalleryPaneCommand::copyProperties(KCommand *target)
{
    KxTaskPaneCommand::copyProperties(target);
    if (auto *pane = qobject_cast<KxGalleryPaneCommand *>(target)) {
        pane->m_gallery = m_gallery;
        pane->m_heading = m_heading;
        pane->m_below = m_below;
        pane->m_belowHeading = m_belowHeading;
    }
}
