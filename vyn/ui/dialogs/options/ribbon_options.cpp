// What stands on the ribbon and on the quick access bar.
#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/command/tab_command.h"
#include "core/app/command/undo_command.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/ribbon/customization.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/app/window/main_window.h"
#include "core/runtime/text_table.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/model/document/macros.h"
#include "vyn/ui/dialogs/options/options_page.h"

#include <QBoxLayout>
#include <QTreeWidget>

namespace {

// Role under which list and tree items keep the command name. In the ribbon tree an empty value
// has a meaning of its own: it marks tabs and groups that people made.
constexpr int Name = Qt::UserRole;

// Those that people look for first.
const QStringList &ribbonCommandNames()
{
    // The chooser shows them in this order. A name that the window's commands don't know is passed
    // over there, so it does no harm to the rest.
    static const QStringList names = QStringLiteral("NewBlankFile OpenFile SaveFile PrintToPDF Print PrintDirect Undo Redo Copy Paste DeleteSlide "
        "SlideShowFromCurrent IncreaseFontSize Bold NewSlide FontColor Insert_InsertPictureFromFile InsertTextboxHorizontal FormatPainter "
        "DecreaseFontSize FontName PictureCropPopup Center BackDrop IncreaseSpace ChangePicture CustomAnimation RbFileMenuSaveAsMenu SaveAsPIC "
        "HighlightColor_TextTool Group SendMail").split(QLatin1Char(' '));
    return names;
}

/// The bar has the commands for files already.
const QStringList &quickAccessCommandNames()
{
    // Copy is at index 8, so the eight names before it, NewBlankFile to Redo, drop out. The order
    // in ribbonCommandNames() matters for this: a name moved ahead of Copy disappears from the
    // quick access page too.
    static const QStringList names = ribbonCommandNames().mid(ribbonCommandNames().indexOf(QStringLiteral("Copy")));
    return names;
}

// Null while there is no main window, so callers check it or run where the page has been disabled
// for that case.
KCommands *commands()
{
    KxMainWindow *window = KxApplication::currentMainWindow();
    return window ? window->commands() : nullptr;
}

QString plainText(const KCommand *command)
{
    // Their texts tell what they would take back just now.
    if (const auto *history = qobject_cast<const KxUndoListCommand *>(command))
        return history->isRedo() ? KxUndoListCommand::tr("Redo") : KxUndoListCommand::tr("Undo");
    return withoutAccessKey(command->text());
}

/// Commands by kind, to choose from.
class CommandChooser final : public QWidget {
public:
    explicit CommandChooser(const QStringList &popular)
        : m_popular(popular)
        , m_kind(new KComboBoxEx)
        , m_list(new QListWidget)
    {
        m_kind->addItems({ tr("Popular Commands"), tr("All Commands"), tr("Macros") });
        m_list->setIconSize(KQIVStyle::dpiScaledSize({ 16, 16 }));
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(new QLabel(tr("Choose commands from:")));
        column->addWidget(m_kind);
        column->addWidget(m_list, 1);
        connect(m_kind, qOverload<int>(&QComboBox::currentIndexChanged), this, &CommandChooser::fill);
        // The box took its first index while the entries were added, before the connection
        // existed, so the first filling has to be asked for.
        fill();
    }
    QListWidget *list() const { return m_list; }

private:
    void fill()
    {
        // Must keep the order of the entries added in the constructor, as the values are compared
        // with the index of the box.
        enum { Popular, All, Macros };
        m_list->clear();
        KCommands *known = commands();
        if (!known)
            return;
        const auto add = [this](const KCommand *command) {
            // The null check serves popular names that findCommand() doesn't know. A command
            // without a name can't be chosen either, since the name is what entry() later finds it
            // by.
            if (!command || plainText(command).isEmpty() || command->commandName().isEmpty())
                return;
            auto *item = new QListWidgetItem(command->icon(), plainText(command), m_list);
            item->setData(Name, command->commandName());
        };
        if (m_kind->currentIndex() == Popular) {
            for (const QString &name : m_popular)
                add(known->findCommand(name));
        } else if (m_kind->currentIndex() == All) {
            for (const KCommand *command : known->all()) {
                // Where commands share a name, the one that the name leads to is offered; another
                // would turn into a different command once added. Tabs can't stand in a group or
                // on the bar, and those without an icon are left out.
                if (!qobject_cast<const KRbTabCommand *>(command) && known->findCommand(command->commandName()) == command && !command->icon().isNull())
                    add(command);
            }
            // Popular commands keep the order of their table, so sorting is done for this kind
            // alone.
            m_list->sortItems();
        } else {
            for (const MacroSource &source : KMacroStore::instance().sources()) {
                for (const QString &macro : macroNames(source.text)) {
                    const QString name = source.module() + QLatin1Char('.') + macro;
                    auto *item = new QListWidgetItem(KApplication::loadIcon(QStringLiteral("Macros")), name, m_list);
                    // A macro Tidy in Module1 is shown as "Module1.Tidy" and kept as
                    // "macro:Module1.Tidy". The prefix tells it from a command and goes to
                    // RibbonCustomization::find() with the rest of the name.
                    item->setData(Name, QStringLiteral("macro:") + name);
                }
            }
        }
    }

    const QStringList m_popular;
    KComboBoxEx *m_kind;
    QListWidget *m_list;
};

// Makes a tree item for a command or macro, or gives null if there is no window or the name is
// unknown. The item has no parent yet: the caller must put it into a tree, which then owns it.
QTreeWidgetItem *entry(const QString &name)
{
    KCommand *command = commands() ? RibbonCustomization::find(commands(), name) : nullptr;
    if (!command)
        return nullptr;
    auto *item = new QTreeWidgetItem({ plainText(command) });
    item->setIcon(0, command->icon());
    item->setData(0, Name, name);
    // editItem() opens no editor on such an item, so Rename leaves commands as they are.
    item->setFlags(item->flags() & ~Qt::ItemIsEditable);
    return item;
}

/// Commands on the left, what stands in the window on the right.
class CustomizePage : public OptionsPage {
public:
    CustomizePage(const QString &title, const QStringList &popular)
        : m_chooser(new CommandChooser(popular))
        , m_tree(new QTreeWidget)
        , m_buttons(new QVBoxLayout)
    {
        addGroup(title);
        m_tree->setHeaderHidden(true);
        m_tree->setIconSize(KQIVStyle::dpiScaledSize({ 16, 16 }));
        m_tree->setMinimumHeight(px(460));
        auto *row = new QHBoxLayout;
        row->addWidget(m_chooser, 1);
        row->addLayout(m_buttons);
        row->addWidget(m_tree, 1);
        group()->addLayout(row);
        // The stretch comes first and pushes the buttons to the bottom. Buttons that a derived
        // constructor adds later follow below these four.
        m_buttons->addStretch();
        addButton(tr("&Add >>"), [this] { add(); });
        addButton(tr("<< &Remove"), [this] {
            if (m_tree->currentItem() && mayRemove(m_tree->currentItem()))
                delete m_tree->currentItem();
        });
        addButton(tr("Move &Up"), [this] { move(-1); });
        addButton(tr("Move &Down"), [this] { move(1); });
        connect(m_chooser->list(), &QListWidget::itemDoubleClicked, this, [this] { add(); });
    }
    // One object for both pages. With one each, the page applied last would write the other's part
    // back as it was before. A page changes its own fields and leaves the rest as loaded or as the
    // other page set them.
    static RibbonCustomization &wishes()
    {
        static RibbonCustomization wishes;
        return wishes;
    }

protected:
    void addButton(const QString &text, const std::function<void()> &run)
    {
        auto *button = new QPushButton(text);
        // Otherwise Enter in the dialog could press one of these buttons.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, run);
        m_buttons->addWidget(button);
    }
    virtual bool mayRemove(const QTreeWidgetItem *) const { return true; }
    /// Where a new command goes; null for none.
    virtual QTreeWidgetItem *placeForCommand() const = 0;
    static QStringList namesIn(const QTreeWidgetItem *parent)
    {
        QStringList names;
        for (int i = 0; i < parent->childCount(); ++i)
            names += parent->child(i)->data(0, Name).toString();
        return names;
    }
    QTreeWidget *tree() const { return m_tree; }

private:
    void add()
    {
        const QListWidgetItem *chosen = m_chooser->list()->currentItem();
        // The item is made after both the choice and the place are known, so none is left without
        // an owner when either is missing.
        QTreeWidgetItem *place = placeForCommand(), *made = chosen && place ? entry(chosen->data(Name).toString()) : nullptr;
        if (!made)
            return;
        QTreeWidgetItem *now = m_tree->currentItem();
        const int at = now ? place->indexOfChild(now) : -1;
        // With the current entry at 2 in the place, the new one goes to 3. If the current entry is
        // the place itself or stands elsewhere, indexOfChild() gives -1 and the new one goes to
        // the end. It becomes current, so repeated adding keeps the order of the clicks.
        place->insertChild(at < 0 ? place->childCount() : at + 1, made);
        m_tree->setCurrentItem(made);
    }
    void move(int step)
    {
        QTreeWidgetItem *item = m_tree->currentItem();
        if (!item)
            return;
        // Entries move among their siblings, so a command at the end of a group doesn't pass into
        // the next one. Top entries have no parent() and are handled through the invisible root.
        QTreeWidgetItem *parent = item->parent() ? item->parent() : m_tree->invisibleRootItem();
        const int from = parent->indexOfChild(item), to = from + step;
        if (to < 0 || to >= parent->childCount())
            return;
        const bool isOpen = item->isExpanded();
        // The target index holds for the list without the item: moving 1 down takes it out, the
        // former 2 becomes 1, and inserting at 2 puts it right behind.
        parent->insertChild(to, parent->takeChild(from));
        // Taking an item out of the tree loses its open state and the selection, so both are set
        // again.
        item->setExpanded(isOpen);
        m_tree->setCurrentItem(item);
    }

    CommandChooser *m_chooser;
    QTreeWidget *m_tree;
    QVBoxLayout *m_buttons;
};

/// Both pages write one file, and the windows follow at once.
void applyWishes()
{
    // Keys have a dialog of their own, which may have been open meanwhile.
    CustomizePage::wishes().shortcuts = RibbonCustomization::load().shortcuts;
    // The windows are left alone if saving fails, so they don't show what the file lacks.
    if (CustomizePage::wishes().save())
        CustomizePage::wishes().applyToAllWindows();
}

class QuickAccessPage final : public CustomizePage {
public:
    QuickAccessPage()
        : CustomizePage(tr("Quick Access Toolbar"), quickAccessCommandNames())
    {
        // Changes just the tree; the file is written in apply(), so cancelling still brings the
        // old bar back.
        addButton(tr("R&eset"), [this] { fill(RibbonCustomization::standardQuickAccess(commands())); });
        tree()->setRootIsDecorated(false);
    }
    void load() override
    {
        // Without a window there are no commands to show. The disabled page also makes apply()
        // return early, and the empty tree isn't taken for an emptied bar.
        setEnabled(commands());
        if (!commands())
            return;
        wishes() = RibbonCustomization::load();
        // The flag, not an empty list, tells whether the bar was changed, so people can also have
        // a bar with nothing on it.
        fill(wishes().hasQuickAccess ? wishes().quickAccess : RibbonCustomization::standardQuickAccess(commands()));
        // Read back from the tree and not from the wishes, because fill() drops names it can't
        // find. Those would otherwise look like a change made by the user.
        m_before = namesIn(tree()->invisibleRootItem());
    }
    void apply() override
    {
        const QStringList names = namesIn(tree()->invisibleRootItem());
        if (!isEnabled() || names == m_before)
            return;
        wishes().quickAccess = names;
        // A bar that equals the standard clears the flag, and later loads take the standard list
        // again.
        wishes().hasQuickAccess = names != RibbonCustomization::standardQuickAccess(commands());
        applyWishes();
    }

private:
    QTreeWidgetItem *placeForCommand() const override { return tree()->invisibleRootItem(); }
    void fill(const QStringList &names)
    {
        tree()->clear();
        for (const QString &name : names) {
            if (QTreeWidgetItem *item = entry(name))
                tree()->addTopLevelItem(item);
        }
    }

    QStringList m_before;
};

/// Tabs of the program can be hidden; people's own have groups with any commands.
class RibbonPage final : public CustomizePage {
public:
    RibbonPage()
        : CustomizePage(tr("Customize Ribbon"), ribbonCommandNames())
    {
        addButton(tr("New &Tab"), [this] {
            QTreeWidgetItem *tab = addTab(tr("New Tab"));
            // A new tab gets a group at once, since commands go into groups and a tab without one
            // has no place for them.
            addGroupTo(tab, tr("New Group"));
            tree()->setCurrentItem(tab);
            tree()->editItem(tab);
        });
        addButton(tr("New &Group"), [this] {
            // Null if the current entry is a tab of the program or nothing is selected; then no
            // group is made.
            QTreeWidgetItem *tab = ownTab();
            if (tab)
                tree()->editItem(addGroupTo(tab, tr("New Group")));
        });
        addButton(tr("Re&name"), [this] {
            if (tree()->currentItem())
                tree()->editItem(tree()->currentItem());
        });
        // An empty customization gives the tabs of the program, all checked, and none of people's
        // own.
        addButton(tr("R&eset"), [this] { fill({}); });
    }
    void load() override
    {
        setEnabled(commands());
        wishes() = RibbonCustomization::load();
        if (commands())
            fill(wishes());
        // Cleared after filling, because inserting rows and setting check marks would count as
        // changes once the signals below are connected.
        m_changed = false;
        // Check marks and new names arrive as changed data; adding, removing and moving arrive as
        // rows inserted or removed.
        connect(tree()->model(), &QAbstractItemModel::dataChanged, this, [this] { m_changed = true; });
        connect(tree()->model(), &QAbstractItemModel::rowsInserted, this, [this] { m_changed = true; });
        connect(tree()->model(), &QAbstractItemModel::rowsRemoved, this, [this] { m_changed = true; });
    }
    void apply() override
    {
        // Also guards the case without a window: the tree is empty then, and going on would erase
        // the stored tabs.
        if (!m_changed)
            return;
        wishes().tabs.clear();
        wishes().hiddenTabs.clear();
        for (int i = 0; i < tree()->topLevelItemCount(); ++i) {
            const QTreeWidgetItem *tab = tree()->topLevelItem(i);
            const QString name = tab->data(0, Name).toString();
            // A name marks a tab of the program. Of these just the unchecked ones are noted, so a
            // tab that is new to the program shows up by itself.
            if (!name.isEmpty()) {
                if (tab->checkState(0) != Qt::Checked)
                    wishes().hiddenTabs += name;
                continue;
            }
            RibbonCustomization::Tab own { tab->text(0), {} };
            // The tree has three levels here. A tab "Mine" with a group "Edit" holding Copy and
            // Paste becomes a Tab with text "Mine" and one group: "Edit" with the names Copy and
            // Paste.
            for (int k = 0; k < tab->childCount(); ++k)
                own.groups.append({ tab->child(k)->text(0), namesIn(tab->child(k)) });
            wishes().tabs.append(own);
        }
        applyWishes();
    }

private:
    QTreeWidgetItem *addTab(const QString &text)
    {
        // Sets no Name, and that is what makes this tab count as people's own in ownTab(),
        // mayRemove() and apply().
        auto *tab = new QTreeWidgetItem(tree(), { text });
        tab->setFlags(tab->flags() | Qt::ItemIsEditable);
        return tab;
    }
    static QTreeWidgetItem *addGroupTo(QTreeWidgetItem *tab, const QString &text)
    {
        auto *group = new QTreeWidgetItem(tab, { text });
        group->setFlags(group->flags() | Qt::ItemIsEditable);
        tab->setExpanded(true);
        return group;
    }
    // Tabs of the program are top entries with a name, and they can be hidden but not removed.
    // Groups and commands have a parent, own tabs have no name, so these may go.
    bool mayRemove(const QTreeWidgetItem *item) const override { return item->parent() || item->data(0, Name).toString().isEmpty(); }
    /// The one that the current entry stands in.
    QTreeWidgetItem *ownTab() const
    {
        // Climbs from a command or group to its top entry, and gives null for a tab of the
        // program.
        QTreeWidgetItem *item = tree()->currentItem();
        while (item && item->parent())
            item = item->parent();
        return item && item->data(0, Name).toString().isEmpty() ? item : nullptr;
    }
    QTreeWidgetItem *placeForCommand() const override
    {
        QTreeWidgetItem *tab = ownTab(), *item = tree()->currentItem();
        // Climbs to the group right below the tab. With Copy current in the group "Edit" of
        // "Mine", one step ends at "Edit".
        while (tab && item != tab && item->parent() != tab)
            item = item->parent();
        // On the tab itself the last group is taken. If it has no groups, child(-1) gives null and
        // nothing is added.
        return !tab ? nullptr : item == tab ? tab->child(tab->childCount() - 1) : item;
    }
    void fill(const RibbonCustomization &from)
    {
        tree()->clear();
        // Relies on a window being there: load() checks it before the call, and Reset can't be
        // pressed while the page is disabled.
        const KListCommand *ribbon = commands()->section(QStringLiteral("ribbon"));
        for (int i = 0; ribbon && i < ribbon->count(); ++i) {
            const auto *tab = qobject_cast<const KRbTabCommand *>(ribbon->subCommand(i));
            // A tab without a name couldn't be noted as hidden, and apply() would take it for one
            // of people's own.
            if (!tab || !tab->isOrdinary() || tab->commandName().isEmpty())
                continue;
            auto *item = new QTreeWidgetItem(tree(), { plainText(tab) });
            item->setData(0, Name, tab->commandName());
            item->setCheckState(0, from.hiddenTabs.contains(tab->commandName()) ? Qt::Unchecked : Qt::Checked);
        }
        for (const auto &own : from.tabs) {
            QTreeWidgetItem *tab = addTab(own.text);
            for (const auto &entries : own.groups) {
                QTreeWidgetItem *group = addGroupTo(tab, entries.text);
                for (const QString &name : entries.commands) {
                    // Commands that can't be found are left out, and the next changed apply()
                    // stores the group without them.
                    if (QTreeWidgetItem *item = entry(name))
                        group->addChild(item);
                }
            }
        }
    }

    bool m_changed = false;
};

}

OptionsPage *makeRibbonOptions(KVPresentation *)
{
    return new RibbonPage;
}

OptionsPage *makeQuickAccessOptions(KVPresentation *)
{
    return new QuickAccessPage;
}
