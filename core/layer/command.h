#pragma once
// Core commands: numbers that are executed and asked for their state, from the window down to the control that knows.
#include "core/base/unknown.h"

#include <QHash>
#include <QString>

#include <memory>
#include <vector>

class AbstractLayerControl;
struct IKApplication;
struct IKMainWindow;
struct VARIANT;

using OLECMDEXECOPT = uint32_t;
constexpr OLECMDEXECOPT OLECMDEXECOPT_DODEFAULT = 0;
constexpr OLECMDEXECOPT ExecuteUntilCancelled = 0x400000; ///< a double click on the button: the tool stays on

/// States of a command. Bits 8 to 15 give the type of the value.
enum StateKind : uint32_t {
    StateRefresh = 0, ///< begins a query: the handler answers all plain states
    StateCaption = 0x101,
    StateHint = 0x102,
    StateText = 0x104,
    StateNumber = 0x201,
    StateVisible = 0x202,
    StateEnabled = 0x203,
    StateChecked = 0x204,
    StateIndex = 0x205,
    StateValue = 0x206,
    StatePlain = 0x208,
    StateList = 0x401, ///< fetched on demand
    StateObject = 0x402,
    StateArgument = 0x501,
    StateEnd = 0xFFFF, ///< ends a query and frees what nobody took
};
constexpr int32_t MixedValue = 9999999, NoValue = -1;
constexpr uint32_t stateCode(uint32_t kind, uint32_t id)
{
    return kind << 16 | id;
}

/// Group that comes with every call of a command id. Only those of 10000 and of ink change the routing.
GUID commandGroup(uint32_t id);

/// Values that whoever runs a command holds ready for it.
struct IDataPump : IUnknown {
    /// Code is kind << 16 | own id. Out is a whole ZVALUE; it keeps the caller's value when the pump has none.
    virtual HRESULT Get(const GUID *group, ULONG code, void *in, void *out) { return E_NOTIMPL; }
    /// Hands a value back to the control the command came from.
    virtual HRESULT PutResult(const GUID *group, const VARIANT &value) { return E_NOTIMPL; } ///< for add-ons
    virtual HRESULT GetData(const WCHAR *name, VARIANT *value) { return E_NOTIMPL; }
    virtual HRESULT QueryEnabled(bool *enabled) { return E_NOTIMPL; } ///< for add-ons
    virtual QString GetRedoRepeatInfo() { return {}; } ///< for add-ons
    virtual IKMainWindow *GetMainWindow() { return nullptr; }

    HRESULT getParam(const GUID *group, ULONG code, void *in, void *out) { return Get(group, code, in, out); }
    HRESULT getNamedParam(const WCHAR *name, VARIANT *value) { return GetData(name, value); }
};
Z_IID(IDataPump, "697341F1-B1B7-411E-A2A1-AB66D732EABE")

/// Takes commands: a pane, a window. Its Get answers the state of a command. Answers to both ids.
struct IActionTarget : IDataPump {
    enum Type { Pane = 0, MainWindow = 7 };
    virtual HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) { return NotHandled; }
    virtual HRESULT GetTargetType(const GUID *group, ULONG *type) { return E_NOTIMPL; } ///< for add-ons
};
Z_IID(IActionTarget, "A5B460A0-907D-4F71-AF46-5EC6435A9638")

struct IGeneralEvent : IUnknown {
    virtual HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) = 0;
};
Z_IID(IGeneralEvent, "D3BC6B64-929F-4804-88BA-3051BEB43A94")

class ICommandHandle;

/// The state of one command while it is asked for: filled by the handler, read value by value.
class ICommandItem {
public:
    ICommandItem() = default;
    ~ICommandItem() { clear(); }
    ICommandItem(const ICommandItem &) = delete;
    ICommandItem &operator=(const ICommandItem &) = delete;

    void setVisible(bool visible) { set(StateVisible, visible); }
    void setEnabled(bool enabled) { set(StateEnabled, enabled); }
    void setChecked(bool checked) { set(StateChecked, checked); }
    void setValue(int32_t value) { set(StateValue, value); }
    void setIndex(int32_t index) { set(StateIndex, index); }
    void setNumber(int32_t number) { set(StateNumber, number); }
    /// Takes a reference.
    void setStringList(IUnknown *list);
    // Texts are copied.
    void setCaption(const WCHAR *text) { setString(StateCaption, text); }
    void setText(const WCHAR *text) { setString(StateText, text); }
    void setHint(const WCHAR *text) { setString(StateHint, text); }

    /// Plain values of any kind; ownership of texts and objects passes to the item.
    void set(uint32_t kind, ZVALUE value);
    void setString(uint32_t kind, const WCHAR *text);
    /// Hands a value over, with its ownership. False, and value untouched, when the handler told none.
    bool take(uint32_t kind, ZVALUE *value);
    void clear();

    ICommandHandle *handler = nullptr;
    bool notHandled = false;

private:
    struct Told {
        uint32_t kind;
        ZVALUE value;
    };
    std::vector<Told> m_told; ///< few, so that a search is quicker than a map
};

/// Runs a command and tells its state. Static objects, one for each class, shared by all dispatchers.
class ICommandHandle {
public:
    virtual ~ICommandHandle() = default;
    virtual HRESULT Exec(
        const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments, IKApplication *application)
    {
        return NotHandled;
    }
    /// Sets what it knows on the item. Must cost microseconds: it runs on every refresh of the ribbon.
    virtual HRESULT Get(ULONG id, void *in, IKApplication *application, ICommandItem *item) { return NotHandled; }
    /// False where this computer or its settings lack what the command needs. Its button hides then, whatever is open.
    virtual bool isOffered(ULONG id) const { return true; }
    /// The lists and objects, asked for only when somebody opens them.
    virtual HRESULT GetStrings(ULONG id, void *in, IKApplication *application, ICommandItem *item) { return S_OK; }
    /// Before each call: the root control of the pane in which the command runs, null outside panes.
    virtual HRESULT SetUserData(ZVALUE value)
    {
        m_userData = value;
        return S_OK;
    }
    virtual ZVALUE GetUserData() { return m_userData; }

private:
    ZVALUE m_userData = 0;
};
class KCommandPresentation : public ICommandHandle { };
class KCommandSystem : public ICommandHandle { };
class KCommandFont : public ICommandHandle { };

struct ICommandDispatcher {
    /// One handler for each id; a later one replaces it.
    virtual HRESULT RegisteCommand(ULONG id, ICommandHandle *handler) = 0;

protected:
    ~ICommandDispatcher() = default;
};

struct ICommandDispatcherEx : IUnknown {
    /// NotHandled, and out untouched, for an id that is not registered.
    virtual HRESULT Get(const GUID *group, ULONG code, void *in, void *out) = 0;
    virtual HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) = 0;
    virtual HRESULT ExecCommand(
        ICommandHandle *handler, const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) = 0;
    virtual HRESULT GetCommandState(ICommandItem *item, ULONG code, void *in, void *out) = 0;
};
Z_IID(ICommandDispatcherEx, "7FC90B45-D89D-4EE5-BF7E-89194B9A8442")

/// Names the root control under which a command is executed or asked, for the length of the call.
class CommandRootScope {
public:
    explicit CommandRootScope(AbstractLayerControl *root);
    ~CommandRootScope();
    CommandRootScope(const CommandRootScope &) = delete;
    CommandRootScope &operator=(const CommandRootScope &) = delete;
    static AbstractLayerControl *current();

private:
    AbstractLayerControl *m_before;
};

/// Finds handler and item of an id. What a call means is up to ExecCommand and GetCommandState.
template <class I> class KCommandDispatcherImpl : public I, public ICommandDispatcher {
public:
    HRESULT RegisteCommand(ULONG id, ICommandHandle *handler) override
    {
        std::shared_ptr<ICommandItem> &item = m_items[id];
        if (!item)
            item = std::make_shared<ICommandItem>();
        item->handler = handler;
        return S_OK;
    }
    HRESULT Get(const GUID *, ULONG code, void *in, void *out) override
    {
        const std::shared_ptr<ICommandItem> item = m_items.value(code & 0xFFFF);
        if (!item)
            return NotHandled;
        item->handler->SetUserData(reinterpret_cast<ZVALUE>(CommandRootScope::current()));
        return this->GetCommandState(item.get(), code, in, out);
    }
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override
    {
        const std::shared_ptr<ICommandItem> item = m_items.value(id);
        if (!item)
            return NotHandled;
        item->handler->SetUserData(reinterpret_cast<ZVALUE>(CommandRootScope::current()));
        return this->ExecCommand(item->handler, group, id, option, arguments);
    }
    ICommandHandle *handler(ULONG id) const
    {
        const std::shared_ptr<ICommandItem> item = m_items.value(id);
        return item ? item->handler : nullptr;
    }

private:
    QHash<ULONG, std::shared_ptr<ICommandItem>> m_items;
};

/// The protocol of a state query, for dispatchers: refresh, one read for each kind, end.
/// Application is handed to the handler.
HRESULT commandState(ICommandItem *item, ULONG code, void *in, void *out, IKApplication *application);

/// A dispatcher of one control. The application is asked of the control at each call.
class KLayerCommandDispatcher : public KCommandDispatcherImpl<ICommandDispatcherEx> {
    Z_MAP_BEGIN(KLayerCommandDispatcher)
    Z_ITEM(ICommandDispatcherEx)
    Z_MAP_END
public:
    explicit KLayerCommandDispatcher(AbstractLayerControl *control)
        : m_control(control)
    {
    }
    HRESULT ExecCommand(
        ICommandHandle *handler, const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;
    HRESULT GetCommandState(ICommandItem *item, ULONG code, void *in, void *out) override;

private:
    AbstractLayerControl *m_control;
};
