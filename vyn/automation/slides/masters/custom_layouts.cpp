/*
 * Lets scripts count, find, add and paste the layouts of one master. The master is held as a
 * PageRef and looked up again in each call; Count, Item, Add and Paste answer E_FAIL when that
 * finds none. Numbers from scripts count from 1, places in the master from 0. Add and Paste check
 * the index first, change the document inside apiCall and then select what came in.
 */
#include "vyn/automation/slides/masters/custom_layouts.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_layout.h"

#include <algorithm>

using zbase::tv_stdptr;

void KVSlideLayouts::init(IKCoreObject *parent, ISlideBase *master)
{
    m_master = PageRef(master);
    _Create(parent->GetApplication(), parent);
}

HRESULT KVSlideLayouts::get_Count(int32_t *result)
{
    auto *master = m_master.as<IMaster>();
    return master ? answer(result, master->followLayoutCount()) : E_FAIL;
}

std::optional<ItemState> KVSlideLayouts::itemState()
{
    auto *master = m_master.as<IMaster>();
    std::vector<ISlideBase *> pages;
    for (int i = 0; master && i < master->followLayoutCount(); ++i)
        pages.push_back(master->followLayout(i));
    return stateOfPages(m_master.document(), pages);
}

// Text is compared with the names first: "2" finds a layout of that name, and the second layout
// only when no name fits.
HRESULT KVSlideLayouts::Item(VARIANT index, vynoldapi::CustomLayout **result)
{
    auto *master = m_master.as<IMaster>();
    if (!master)
        return E_FAIL;
    const VariantArg argument(index);
    const QString name = argument.isText() ? toQString(argument.toBstr()) : QString();
    for (int i = 0; i < master->followLayoutCount(); ++i) {
        ISlideLayout *layout = master->followLayout(i);
        const WCHAR *own = nullptr;
        const bool isNamed = argument.isText() && SUCCEEDED(layout->getName(&own)) && toQString(own) == name;
        // The parent of this list is the master's object, so two steps up give the layout object
        // the same parent as the master's.
        if (isNamed || (argument.isNumber() && argument.toLong() == i + 1))
            return createCustomLayoutObject(GetParent()->GetParent(), layout, result);
    }
    ISlideLayout *numbered = argument.isText() ? master->followLayout(listPlace(argument.toLong())) : nullptr; // "2"
    return numbered ? createCustomLayoutObject(GetParent()->GetParent(), numbered, result) : DISP_E_BADINDEX;
}

/// The number counts on while the program runs, whichever master is next.
static QString nameOfNewLayout(const LayoutNames &names)
{
    static int number = 0;
    const QString base = NamedText("Custom Layout").text();
    QString name = number ? QStringLiteral("%1_%2").arg(number).arg(base) : base;
    // The first name tried is the plain base. If it is taken, number becomes 1 and the name
    // "1_Custom Layout"; the next call starts with that one and goes on to 2 if it is taken, too.
    while (names.contains(name))
        name = QStringLiteral("%1_%2").arg(++number).arg(base);
    return name;
}

HRESULT KVSlideLayouts::Add(int32_t index, vynoldapi::CustomLayout **result)
{
    auto *master = m_master.as<IMaster>();
    if (!master)
        return E_FAIL;
    // 0 and 1 both mean the beginning; with three layouts, 4 appends.
    if (index < 0 || index > master->followLayoutCount() + 1)
        return DISP_E_BADINDEX;
    tv_stdptr<ISlideLayout> layout;
    const HRESULT hr = apiCall(
        this, m_master.document(), { "CustomLayouts", "Add" },
        [&] {
            const QString name = nameOfNewLayout(LayoutNames(master));
            const HRESULT made =
                KVynObjectCreator::newDefaultSlideLayout(master, std::max(0, index - 1), LayoutCustom, layout.put());
            if (FAILED(made))
                return made;
            layout->setName(wstr(name));
            return S_OK;
        },
        index);
    if (FAILED(hr))
        return hr;
    selectPages({ layout.get() });
    // The layout exists by now, so a caller that wants no object still gets the success of the
    // call.
    return result ? createCustomLayoutObject(GetParent()->GetParent(), layout.get(), result) : hr;
}

HRESULT KVSlideLayouts::Paste(int32_t index)
{
    auto *master = m_master.as<IMaster>();
    if (!master)
        return E_FAIL;
    const int count = master->followLayoutCount();
    if (index != -1 && (index < 0 || index > count + 1))
        return DISP_E_BADINDEX;
    const ClipboardNotice notice(zbase::queryInterface<IKCoreObject>(m_master.document()).get(), zavDocCopyNotify::Paste);
    if (!notice.isAllowed())
        return E_ACCESSDENIED;
    const QMimeData *data = vynMimeData::getClipboardMimeData(master->getPresentation());
    // Other clipboard contents are no error: nothing is pasted, and the answer is S_OK.
    if (vynMimeData::readDataDescriptorFromMime(data) != vynMimeData::LayoutsCopied)
        return S_OK;
    const int position = index == -1 ? count : std::max(0, index - 1); // 0 is the beginning, too
    const HRESULT hr = apiCall(
        this, m_master.document(), { "CustomLayouts", "Paste", NamedText("Paste").text() },
        [&] { return pasteLayoutsFromPackage(data, master, position); }, index);
    std::vector<ISlideBase *> pasted;
    // The growth of the list tells how many came in. With 3 layouts, index 2 and two pasted ones,
    // position is 1 and the new count 5, so places 1 and 2 are selected.
    for (int i = position; SUCCEEDED(hr) && i < position + master->followLayoutCount() - count; ++i)
        pasted.push_back(master->followLayout(i));
    selectPages(pasted);
    return hr;
}
