#pragma once
// Commands that format text: one handler a command, registered with the control of a frame.
#include "core/layer/command.h"

struct IKCoreObject;
namespace drawing {
class TextFrameControl;
}
class AbstractLayerControl;

enum TxCommand : uint32_t {
    TxCmdSelectAll = 43003,
    TxCmdExitEdit = 44021,
};

/// A handler without state: its user value is the root control of the pane in which the command runs.
class KDgTxCmd : public ICommandHandle {
public:
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *data, IKApplication *application) override;
    HRESULT Get(ULONG id, void *value, IKApplication *application, ICommandItem *item) override;
    HRESULT GetStrings(ULONG id, void *value, IKApplication *application, ICommandItem *item) override;
    void SetCmds(class KDgTxCmds *cmds) { m_cmds = cmds; }

protected:
    class KDgTxCmds *m_cmds = nullptr;
};

#define TX_COMMAND(Name)                                                                                               \
    class KDgTxCmd##Name : public KDgTxCmd {                                                                           \
    public:                                                                                                            \
        HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *data,                               \
            IKApplication *application) override;                                                                      \
        HRESULT Get(ULONG id, void *value, IKApplication *application, ICommandItem *item) override;                   \
    };
TX_COMMAND(BasicFont)
TX_COMMAND(ChangeFontSize)
TX_COMMAND(Alignment)
TX_COMMAND(FontAlignment)
TX_COMMAND(BaseLineAlignment)
TX_COMMAND(LineSpacingNumber)
TX_COMMAND(ChangeSpace)
TX_COMMAND(ChangeIndent)
TX_COMMAND(Numbering)
TX_COMMAND(TextDirection)
TX_COMMAND(TextDirectionHorizontal)
TX_COMMAND(FontDlg)
TX_COMMAND(ParagraphDlg)
TX_COMMAND(SelectAll)
TX_COMMAND(ExitEdit)
TX_COMMAND(ClearWordArt)
TX_COMMAND(CharacterSpacing)
TX_COMMAND(CharacterSpacingCustom)
#undef TX_COMMAND

/// The set of a control. Programs override single getters to replace a handler.
class KDgTxCmds {
public:
    virtual ~KDgTxCmds() = default;
    virtual void RegisterTo(AbstractLayerControl *control);

    virtual KDgTxCmd *GetCmdBasicFont();
    virtual KDgTxCmd *GetCmdChangeFontSize();
    virtual KDgTxCmd *GetCmdAlignment();
    virtual KDgTxCmd *GetCmdFontAlignment();
    virtual KDgTxCmd *GetCmdBaseLineAlignment();
    virtual KDgTxCmd *GetCmdLineSpacingNumber();
    virtual KDgTxCmd *GetCmdChangeSpace();
    virtual KDgTxCmd *GetCmdChangeIndent();
    virtual KDgTxCmd *GetCmdNumbering();
    virtual KDgTxCmd *GetCmdTextDirection();
    virtual KDgTxCmd *GetCmdTextDirectionHorizontal();
    virtual KDgTxCmd *GetCmdFontDlg();
    virtual KDgTxCmd *GetCmdParagraphDlg();
    virtual KDgTxCmd *GetCmdSelectAll();
    virtual KDgTxCmd *GetCmdExitEdit();
    virtual KDgTxCmd *GetCmdClearWordArt();
    virtual KDgTxCmd *GetCmdCharacterSpacing();
    virtual KDgTxCmd *GetCmdCharacterSpacingCustom();

    // Automation objects of what is selected, with a reference.
    virtual HRESULT GetTextFrame(IKCoreObject **out);
    virtual HRESULT GetTextRange(IKCoreObject **out);
    virtual HRESULT GetFont(IKCoreObject **out);
    virtual HRESULT GetParagraphFormat(IKCoreObject **out);

protected:
    AbstractLayerControl *m_control = nullptr;
};
