#include "vyn/model/records/hyperlinks.h"

#include "core/base/link_address.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"

#include <QUrl>

#include <string_view>

using drawing::DlFill;

bool leadsToFile(const QString &address)
{
    const QUrl url(address);
    return url.scheme().size() < 2 || url.isLocalFile();
}

QString outsideAddress(const QString &address, const QString &place)
{
    return place.isEmpty() || leadsToFile(address) ? address : oneLineAddress(address + QLatin1Char('#') + place);
}

static constexpr KPropertyEntry kManager[] = { { 0xA0000000, 0 } };
static constexpr KPropertySchema kManagerSchema = makeSchema(kManager);
static constexpr KPropertyEntry kLink[] = { { 0xF0000000, 0 }, { 0xF0000001, 0 }, { 0xF0000002, 0 }, { 0xF0000003, 0 },
    { 0xB0000004, 0 }, { 0xB0000005, 0 }, { 0xE0000006, 0 } };
static constexpr KPropertySchema kLinkSchema = makeSchema(kLink);

DKHyperlinkMgr::DKHyperlinkMgr()
    : KDTDAtom(kManagerSchema)
{
}

HRESULT DKHyperlinkMgr::initAtom()
{
    zbase::tv_stdptr<Links> list;
    const HRESULT hr = zav::createAtom(this, list.put());
    return FAILED(hr) ? hr : setObjectProperty(0, list.get());
}

HRESULT DKHyperlinkMgr::GetItem(int index, IKHyperlink **out)
{
    if (!out || index < 0 || index >= GetCount())
        return E_INVALIDARG;
    *out = links()->at(index);
    (*out)->AddRef();
    return S_OK;
}

HRESULT DKHyperlinkMgr::Add(IKHyperlink *link)
{
    if (!link)
        return E_INVALIDARG;
    links()->append(link);
    return S_OK;
}

HRESULT DKHyperlinkMgr::Remove(IKHyperlink *link)
{
    const int index = links()->indexOf(link);
    if (index < 0)
        return S_FALSE;
    links()->removeAt(index);
    return S_OK;
}

HRESULT DKHyperlinkMgr::Create(IKHyperlink **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    DKHyperlink *link = nullptr;
    const HRESULT hr = zav::createAtom(this, &link, this);
    if (FAILED(hr))
        return hr;
    links()->append(link);
    *out = link;
    return S_OK;
}

DKHyperlink::DKHyperlink(DKHyperlinkMgr *manager)
    : KDTDAtom(kLinkSchema)
    , m_manager(manager)
{
}

HRESULT DKHyperlink::SetAddress(const WCHAR *address)
{
    return setTextProperty(Address, address ? wstr(oneLineAddress(toQString(address))) : nullptr);
}

HRESULT DKHyperlink::Clone(IKHyperlink **out)
{
    zbase::tv_stdptr<IKHyperlink> copy;
    if (FAILED(m_manager->Create(copy.put())))
        return E_NOINTERFACE;
    copy->SetAddress(GetAddress());
    copy->SetSubAddress(GetSubAddress());
    copy->SetScreenTip(GetScreenTip());
    copy->SetTextToDisplay(GetTextToDisplay());
    copy->SetHlinkColor(GetHlinkColor());
    copy->SetFolHlinkColor(GetFolHlinkColor());
    copy->SetOption(GetOption());
    *out = copy.detach();
    return S_OK;
}

bool isColorOfText(const DlFill *linkColor)
{
    return linkColor && linkColor->inner().color() == drawing::Color(drawing::Color::PlaceholderColor);
}

static bool isSameText(const WCHAR *a, const WCHAR *b)
{
    return a && b ? std::u16string_view(a) == b : a == b;
}

/// Only solid colours can be equal.
static bool isSameColor(DlFill *a, DlFill *b)
{
    if (!a || !b)
        return a == b;
    return a->inner().type() == drawing::FillSolid && b->inner().type() == drawing::FillSolid
        && a->inner().color() == b->inner().color();
}

int DKHyperlink::Equals(IKHyperlink *other)
{
    return other && isSameText(GetAddress(), other->GetAddress()) && isSameText(GetSubAddress(), other->GetSubAddress())
        && isSameText(GetTextToDisplay(), other->GetTextToDisplay())
        && isSameText(GetScreenTip(), other->GetScreenTip()) && isSameColor(GetHlinkColor(), other->GetHlinkColor())
        && isSameColor(GetFolHlinkColor(), other->GetFolHlinkColor()) && GetOption() == other->GetOption();
}
