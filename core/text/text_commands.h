#pragma once
// Commands that format text: one handler a command, registered with the control of a frame.
#include "core/base/ptr.h"
#include "core/layer/command.h"
#include "core/text/text_target.h"

#include <functional>

struct IKCoreObject;
class AbstractLayerControl;
class KDgTxCmds;

/// A handler of one set of commands, which owns it.
class KDgTxCmd : public ICommandHandle {
public:
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *data, IKApplication *application) override;
    HRESULT Get(ULONG id, void *value, IKApplication *application, ICommandItem *item) override;
    void SetCmds(KDgTxCmds *cmds) { m_cmds = cmds; }

protected:
    KDgTxCmds *m_cmds = nullptr;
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
TX_COMMAND(SelectAll)
TX_COMMAND(ExitEdit)
TX_COMMAND(ClearWordArt)
TX_COMMAND(CharacterSpacing)
TX_COMMAND(CharacterSpacingCustom)
TX_COMMAND(FormatPainter)
#undef TX_COMMAND

#define TX_COMMANDS(M)                                                                                                 \
    M(BasicFont) M(ChangeFontSize) M(Alignment) M(FontAlignment) M(BaseLineAlignment) M(LineSpacingNumber)             \
    M(ChangeSpace) M(ChangeIndent) M(Numbering) M(TextDirection) M(TextDirectionHorizontal)                           \
    M(SelectAll) M(ExitEdit) M(ClearWordArt) M(CharacterSpacing) M(CharacterSpacingCustom)       \
    M(FormatPainter)

/// The set of a control. Programs override single getters to replace a handler.
class KDgTxCmds {
public:
    KDgTxCmds() = default;
    virtual ~KDgTxCmds();
    KDgTxCmds(const KDgTxCmds &) = delete;
    KDgTxCmds &operator=(const KDgTxCmds &) = delete;

    virtual void RegisterTo(AbstractLayerControl *control);
    void registerTo(ICommandDispatcher *dispatcher);

    // Made on first request.
#define TX_COMMAND(Name)                                                                                               \
    virtual KDgTxCmd *GetCmd##Name() { return made<KDgTxCmd##Name>(Name); }
    TX_COMMANDS(TX_COMMAND)
#undef TX_COMMAND

    // Automation objects of what is selected, with a reference. The program makes them.
    virtual HRESULT GetTextFrame(IKCoreObject **) { return E_NOTIMPL; }
    virtual HRESULT GetTextRange(IKCoreObject **) { return E_NOTIMPL; }
    virtual HRESULT GetFont(IKCoreObject **) { return E_NOTIMPL; }

    /// What the commands work on, as their control says it.
    TextTarget texts(bool forChange = false);
    virtual bool isEnable();
    AbstractLayerControl *control() const { return m_control; }

    /// One undo step; the texts are fitted afterwards. NotHandled when there is no text.
    HRESULT change(const WCHAR *name, const std::function<HRESULT(const TextTarget &)> &edit);
    /// Sets character properties; a caret takes them for its word, or what is typed next.
    HRESULT setCharacters(const WCHAR *name, const std::function<HRESULT(IKTextFont *)> &edit);
    HRESULT setParagraphs(const WCHAR *name, const std::function<HRESULT(KTextParaBase *)> &edit);

protected:
    /// Others stay with whoever is asked next.
    virtual bool takes(ULONG) const { return true; }
#define TX_COMMAND(Name) Name,
    enum Slot { TX_COMMANDS(TX_COMMAND) SlotCount };
#undef TX_COMMAND
    template <class T>
    KDgTxCmd *made(Slot slot)
    {
        std::unique_ptr<KDgTxCmd> &command = m_commands[slot];
        if (!command) {
            command = std::make_unique<T>();
            command->SetCmds(this);
        }
        return command.get();
    }

    AbstractLayerControl *m_control = nullptr;
    std::unique_ptr<KDgTxCmd> m_commands[SlotCount];
};

#undef TX_COMMANDS
