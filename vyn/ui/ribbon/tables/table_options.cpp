// Which parts of the table stand out.
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/runtime/texts.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_graphic.h"

using namespace objtable;

namespace {

class KxZavCheckBoxCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;

    void update() override
    {
        VynObjTableControl *control = tables::active();
        setEnabled(tables::canChange());
        KCheckBoxCommand::setCheckState(control && control->table()->uses(option()) ? Qt::Checked : Qt::Unchecked);
    }
    void setCheckState(int state) override
    {
        if (state == checkState() || !tables::canChange())
            return;
        KCheckBoxCommand::setCheckState(state);
        static const NamedText name { "vyn_vyncore", "Table Style Options", "VY_TABLESTYLEOPTIONS" };
        tables::change(name, [&](TableGraphic *table, const KObjTableCellRange &) {
            const TableChange change(table);
            table->setOptions(state ? table->options() | option() : table->options() & ~option());
            return KObjTableCellRange();
        });
    }

private:
    /// By the number that the description gives.
    TableOption option() const
    {
        constexpr TableOption options[] = { UseFirstRow, UseLastRow, UseBandRow, UseFirstCol, UseLastCol, UseBandCol };
        return options[qBound(0, property("index").toInt(), 5)];
    }
};

const KCommandRegistration<KxZavCheckBoxCommand, KxMainWindow> options(u"KxZavCheckBoxCommand");

}
