/*
 * Runs commands and answers queries about their state. A query is a sequence of calls on one
 * ICommandItem: StateRefresh lets the handler fill it, later reads take values out one by one, and
 * StateEnd frees the rest. Texts and objects are owned by whoever holds them, so each is either
 * handed on or released.
 */
#include "core/layer/command.h"

#include "core/base/strings.h"
#include "core/layer/layer_control.h"

#include <algorithm>

GUID commandGroup(uint32_t id)
{
    GUID group = guidFromText("00000000-0000-4583-A6CE-16D4FC87A9A8");
    // Id 12345 gives 12, whose digits become 0x12, and so Data1 0x00020012. Id 41000 gives
    // 0x00040001.
    const uint32_t thousand = id / 1000;
    // The number of the group is written in decimal digits: group 10 is 0x10.
    const uint32_t digits = thousand % 10 | thousand / 10 % 10 << 4;
    if (thousand < 40)
        group.Data1 = 0x00020000 | digits;
    else if (thousand < 50)
        group.Data1 = 0x00040000 | thousand % 10;
    else
        group.Data1 = 0x00050000;
    return group;
}

// ---- ICommandItem ----

static void release(uint32_t kind, ZVALUE value)
{
    if (!value)
        return;
    // The high byte of the kind tells what to free: 1 is a BSTR, 4 and above a COM reference, and
    // 2 a plain number that needs nothing.
    if (kind >> 8 == 1)
        SysFreeString(reinterpret_cast<BSTR>(value));
    else if (kind >> 8 >= 4)
        reinterpret_cast<IUnknown *>(value)->Release();
}

void ICommandItem::clear()
{
    for (const Told &told : m_told)
        release(told.kind, told.value);
    m_told.clear();
}

bool ICommandItem::take(uint32_t kind, ZVALUE *value)
{
    const auto found = std::find_if(m_told.begin(), m_told.end(), [kind](const Told &told) { return told.kind == kind; });
    if (found == m_told.end())
        return false;
    *value = found->value;
    m_told.erase(found);
    return true;
}

void ICommandItem::set(uint32_t kind, ZVALUE value)
{
    ZVALUE before = 0;
    // Frees an earlier value of the same kind, so that each kind is held at most once.
    if (take(kind, &before))
        release(kind, before);
    m_told.push_back({ kind, value });
}

void ICommandItem::setString(uint32_t kind, const WCHAR *text)
{
    set(kind, reinterpret_cast<ZVALUE>(SysAllocString(text)));
}

void ICommandItem::setStringList(IUnknown *list)
{
    if (list)
        list->AddRef();
    set(StateList, reinterpret_cast<ZVALUE>(list));
}

// ---- Queries ----

HRESULT commandState(ICommandItem *item, ULONG code, void *in, void *out, IKApplication *application)
{
    const uint32_t kind = code >> 16, id = code & 0xFFFF;
    if (kind == StateRefresh) {
        item->clear();
        const HRESULT result = item->handler->Get(id, in, application, item);
        // Remembered until the next refresh, so that later reads of this query are refused as
        // well.
        item->notHandled = result == NotHandled;
        if (item->notHandled)
            item->clear();
        return result;
    }
    if (item->notHandled)
        return NotHandled;
    if (kind == StateEnd) {
        item->clear();
        return S_OK;
    }
    ZVALUE value = 0;
    bool isTold = item->take(kind, &value);
    // Only lists and objects, 0x401 and 0x402, are fetched late. As take removes the value, a
    // second read asks the handler again.
    const bool isFetchedOnDemand = kind >> 8 == 4;
    if (!isTold && isFetchedOnDemand) {
        item->handler->GetStrings(id, in, application, item);
        isTold = item->take(kind, &value);
    }
    // The value passes to the caller; without one it is freed here.
    if (isTold && out)
        *static_cast<ZVALUE *>(out) = value;
    else if (isTold)
        release(kind, value);
    // Also returned when there was no value; out is then untouched, so callers must preset it.
    return S_OK;
}

// ---- Where a command runs ----

static AbstractLayerControl *g_commandRoot = nullptr;

CommandRootScope::CommandRootScope(AbstractLayerControl *root)
    : m_before(g_commandRoot)
{
    g_commandRoot = root;
}

CommandRootScope::~CommandRootScope()
{
    // Restores the outer root, so scopes may nest but must end in reverse order.
    g_commandRoot = m_before;
}

AbstractLayerControl *CommandRootScope::current()
{
    return g_commandRoot;
}

HRESULT KLayerCommandDispatcher::ExecCommand(
    ICommandHandle *handler, const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    return handler->Exec(group, id, option, arguments, m_control->getApplication());
}

HRESULT KLayerCommandDispatcher::GetCommandState(ICommandItem *item, ULONG code, void *in, void *out)
{
    return commandState(item, code, in, out, m_control->getApplication());
}


