// Which parts of the table stand out, and how large its cells are.
#include "core/app/command/command_factory.h"
#include "core/app/command/spin_command.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/window/main_window.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/tables/model/table_graphic.h"

using namespace objtable;

namespace {

// One class serves seven check boxes. The property "index" of each command tells which option it
// stands for, and both the state shown and the change made go through option().
class KxZavCheckBoxCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;

    void update() override
    {
        const std::vector<TableGraphic *> all = tables::selected();
        const auto uses = std::count_if(all.begin(), all.end(), [this](const TableGraphic *table) { return table->uses(option()); });
        setEnabled(!all.empty());
        // Two of three tables with the option give the partial mark. Zero is tested first, as with
        // nothing selected the count would also equal the size and the box would look checked.
        setCheckState(!uses ? Qt::Unchecked : size_t(uses) == all.size() ? Qt::Checked : Qt::PartiallyChecked);
    }
    void onTriggered() override
    {
        const std::vector<TableGraphic *> all = tables::selected();
        // Decided by the tables and not by the box: the option goes on only if no table has it.
        // From the partial mark a click therefore switches it off in all of them.
        const bool on = std::none_of(all.begin(), all.end(), [this](const TableGraphic *table) { return table->uses(option()); });
        tables::changeLook(style().name, [&](TableGraphic *table) {
            // Only the bit of this option changes; the others stay as each table has them.
            table->setOptions(on ? table->options() | option() : table->options() & ~option());
            // Words begin where their column does.
            for (drawing::AbstractTextFrame *text : option() == RightToLeft ? table->innerTexts() : std::vector<drawing::AbstractTextFrame *>()) {
                // Reached for Right to Left only. Text that runs vertically keeps its direction.
                if (text->verticalType() == drawing::TextVerticalType::Horizontal)
                    txBeginText(text->ensureTextStream(), on);
            }
        });
    }

private:
    struct Option {
        KTableStyleOptions option;
        NamedText name;
    };
    /// By the number that the description gives.
    const Option &style() const
    {
        // The order is the numbering used by "index": 2 is Banded Rows. New entries belong at the
        // end, and the limit below has to grow with them.
        static const Option options[] = { { UseFirstRow, "First Row" },
            { UseLastRow, "Last Row" },
            { UseBandRow, "Banded Rows" },
            { UseBandCol, "Banded Columns" },
            { UseFirstCol, "First Column" },
            { UseLastCol, "Last Column" },
            { RightToLeft, "Right to Left" } };
        // A missing property reads as 0 and gives First Row; a number above 6 gives Right to Left.
        return options[qBound(0, property("index").toInt(), 6)];
    }
    KTableStyleOptions option() const { return style().option; }
};

// Smaller cells could hardly be clicked.
struct KxVynCellHeightSpinboxCommand : KxWidthSpinboxCommand {
    KxVynCellHeightSpinboxCommand(QObject *host, QObject *parent)
        : KxWidthSpinboxCommand(host, parent, 0.59)
    {
    }
};
// Differs from the box for heights only in its limit.
struct KxVynCellWidthSpinboxCommand : KxWidthSpinboxCommand {
    KxVynCellWidthSpinboxCommand(QObject *host, QObject *parent)
        : KxWidthSpinboxCommand(host, parent, 0.58)
    {
    }
};

/// Brings the tab of tables forward, from wherever people are in the ribbon.
class KxVYNTableStyleCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(!tables::selected().empty()); }
    void onTriggered() override
    {
        // Without a main window there is no ribbon, and the command does nothing.
        KRbTabWidget *ribbon = mainWindow() ? mainWindow()->headerBar() : nullptr;
        if (!ribbon)
            return;
        // A folded ribbon is opened first, so that the tab chosen below can be seen with its
        // contents.
        if (ribbon->subTabBar()->status() == KRbSubTabBar::Folded)
            ribbon->subTabBar()->setStatus(KRbSubTabBar::Open, true);
        // The tab is found by this name, which has to match the one it has in the ribbon.
        ribbon->setCurrentTab(QStringLiteral("CT_TableTool"));
    }
};

const KCommandRegistration<KxVYNTableStyleCommand, KxMainWindow> tools(u"KxVYNTableStyleCommand");
const KCommandRegistration<KxZavCheckBoxCommand, KxMainWindow> options(u"KxZavCheckBoxCommand");
const KCommandRegistration<KxVynCellHeightSpinboxCommand, KxMainWindow> height(u"KxVynCellHeightSpinboxCommand");
const KCommandRegistration<KxVynCellWidthSpinboxCommand, KxMainWindow> width(u"KxVynCellWidthSpinboxCommand");

}
