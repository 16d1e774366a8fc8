#include "core/layer/command.h"

#include "core/base/strings.h"
#include "core/layer/layer_control.h"

GUID commandGroup(uint32_t id)
{
    GUID group = guidFromText("00000000-0000-4583-A6CE-16D4FC87A9A8");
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

ICommandItem::~ICommandItem()
{
    releaseValues();
}

static void release(ICommandItem::Entry &entry)
{
    if (entry.valid && entry.value) {
        switch (entry.kind >> 8) {
        case 1:
            SysFreeString(reinterpret_cast<BSTR>(entry.value));
            break;
        case 4:
        case 5:
            reinterpret_cast<IUnknown *>(entry.value)->Release();
            break;
        default:
            break;
        }
    }
    entry.value = 0;
    entry.valid = false;
}

void ICommandItem::releaseValues()
{
    for (int i = 0; i < count; ++i)
        release(entries[i]);
}

ICommandItem::Entry *ICommandItem::entry(uint32_t kind)
{
    for (int i = 0; i < count; ++i) {
        if (entries[i].kind == kind)
            return &entries[i];
    }
    return nullptr;
}

void ICommandItem::addEntry(uint32_t kind, ZVALUE standard)
{
    Entry *known = entry(kind);
    if (!known) {
        Q_ASSERT(count < MostEntries);
        if (count == MostEntries)
            return;
        known = &entries[count++];
    }
    release(*known);
    known->kind = kind;
    known->standard = standard;
}

void ICommandItem::set(uint32_t kind, ZVALUE value)
{
    Entry *known = entry(kind);
    Entry unknown;
    Entry &target = known ? *known : unknown;
    target.kind = kind;
    release(target);
    target.value = value;
    target.valid = true;
    // Nobody asked for it, and an object or text would leak.
    if (!known)
        release(unknown);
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

static bool isFetchedOnDemand(uint32_t kind)
{
    return kind >> 8 == 4;
}

static void fillStandard(ICommandItem::Entry &entry)
{
    // Texts and objects have an owner, which a registered number has not.
    const uint32_t type = entry.kind >> 8;
    entry.value = type == 2 || type == 3 ? entry.standard : 0;
    entry.valid = true;
}

static HRESULT refresh(ICommandItem *item, uint32_t id, void *in, IKApplication *application)
{
    item->notHandled = false;
    item->releaseValues();
    const HRESULT result = item->handler->Get(id, in, application, item);
    if (result == NotHandled) {
        item->releaseValues();
        item->notHandled = true;
        return result;
    }
    for (int i = 0; i < item->count; ++i) {
        if (!item->entries[i].valid && !isFetchedOnDemand(item->entries[i].kind))
            fillStandard(item->entries[i]);
    }
    return result;
}

HRESULT commandState(ICommandItem *item, ULONG code, void *in, void *out, IKApplication *application)
{
    const uint32_t kind = code >> 16, id = code & 0xFFFF;
    if (kind == StateRefresh)
        return refresh(item, id, in, application);

    const HRESULT unanswered = item->notHandled ? NotHandled : S_OK;
    if (kind == StateEnd) {
        item->releaseValues();
        return unanswered;
    }
    ICommandItem::Entry *entry = item->entry(kind);
    if (!entry)
        return unanswered;
    if (!entry->valid) {
        if (item->notHandled)
            return NotHandled;
        if (isFetchedOnDemand(kind)) {
            item->handler->GetStrings(id, in, application, item);
            if (!entry->valid)
                fillStandard(*entry);
        }
    }
    // The value passes to the caller; without one it is freed here.
    if (!out) {
        release(*entry);
        return S_OK;
    }
    *static_cast<ZVALUE *>(out) = entry->value;
    entry->value = 0;
    entry->valid = false;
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


