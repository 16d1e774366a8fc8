#pragma once
#include "core/text/text_commands.h"

/// Text commands in an outline: those that mean letters and paragraphs, not the frames of the texts.
class KVynOutLineDgTxCmds : public KDgTxCmds {
public:
    /// Levels change as by Tab, so that titles become text.
    KDgTxCmd *GetCmdChangeIndent() override { return made<Levels>(ChangeIndent); }

protected:
    bool takes(ULONG id) const override;

private:
    class Levels : public KDgTxCmd {
    public:
        HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *data, IKApplication *application) override;
        HRESULT Get(ULONG id, void *value, IKApplication *application, ICommandItem *item) override;
    };
};
