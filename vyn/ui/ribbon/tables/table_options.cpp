// Which parts of the table stand out.
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/runtime/texts.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/tables/model/table_graphic.h"

using namespace objtable;

namespace {

class KxZavCheckBoxCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;

    void update() override
    {
        const std::vector<TableGraphic *> all = tables::selected();
        const auto uses = std::count_if(all.begin(), all.end(), [this](const TableGraphic *table) { return table->uses(option()); });
        setEnabled(!all.empty());
        KCheckBoxCommand::setCheckState(!uses ? Qt::Unchecked : size_t(uses) == all.size() ? Qt::Checked : Qt::PartiallyChecked);
    }
    void setCheckState(int state) override
    {
        if (state == checkState())
            return;
        KCheckBoxCommand::setCheckState(state);
        static const NamedText name { "vyn_vyncore", "Table Style Options", "VY_TABLESTYLEOPTIONS" };
        tables::changeLook(name, [&](TableGraphic *table) {
            table->setOptions(state ? table->options() | option() : table->options() & ~option());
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
