#pragma once
#include "core/drawing/dl_values.h"
#include "core/store/atom_vector.h"

/// Where a shape or text leads to. Texts are the link's own characters; null when not set.
struct IKHyperlink : IUnknown {
    /// A file, web or mail address, on one line.
    virtual const WCHAR *GetAddress() = 0;
    virtual HRESULT SetAddress(const WCHAR *address) = 0;
    /// A place inside the target.
    virtual const WCHAR *GetSubAddress() = 0;
    virtual HRESULT SetSubAddress(const WCHAR *address) = 0;
    virtual const WCHAR *GetScreenTip() = 0;
    virtual HRESULT SetScreenTip(const WCHAR *tip) = 0;
    virtual const WCHAR *GetTextToDisplay() = 0;
    virtual HRESULT SetTextToDisplay(const WCHAR *text) = 0;
    // Null: the theme's colours.
    virtual drawing::DlFill *GetHlinkColor() = 0;
    virtual HRESULT SetHlinkColor(drawing::DlFill *color) = 0;
    virtual drawing::DlFill *GetFolHlinkColor() = 0;
    virtual HRESULT SetFolHlinkColor(drawing::DlFill *color) = 0;
    virtual int GetOption() = 0;
    virtual HRESULT SetOption(int option) = 0;
    /// A new link of the same document with the same contents.
    virtual HRESULT Clone(IKHyperlink **out) = 0;
    virtual int Equals(IKHyperlink *other) = 0;
};
bool leadsToFile(const QString &address);
/// Where others find its target: "https://site.example/#part". Places within files are names that only presentations know.
QString outsideAddress(const QString &address, const QString &place);
/// A link may have the colour that its text would have without it. It says so by the placeholder colour.
bool isColorOfText(const drawing::DlFill *linkColor);
Z_IID(IKHyperlink, "C5A6077C-4500-4E67-8921-F60E88E65781")

/// All links of a document.
struct IKHyperlinkMgr : IUnknown {
    virtual int GetCount() = 0;
    virtual HRESULT GetItem(int index, IKHyperlink **out) = 0;
    virtual HRESULT Add(IKHyperlink *link) = 0;
    virtual HRESULT Remove(IKHyperlink *link) = 0;
    virtual HRESULT Create(IKHyperlink **out) = 0;
};
Z_IID(IKHyperlinkMgr, "B4FEC51C-31DE-43B0-808B-F0C495A2F5C0")

class DKHyperlinkMgr : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKHyperlinkMgr {
    Z_MAP_BEGIN(DKHyperlinkMgr)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKHyperlinkMgr)
    Z_MAP_END
public:
    DKHyperlinkMgr();
    HRESULT initAtom();

    int GetCount() override { return links()->count(); }
    HRESULT GetItem(int index, IKHyperlink **out) override;
    HRESULT Add(IKHyperlink *link) override;
    HRESULT Remove(IKHyperlink *link) override;
    HRESULT Create(IKHyperlink **out) override;

private:
    using Links = DlAtomVector<IKHyperlink>;
    Links *links() const { return objectProperty<Links>(0); }
};

class DKHyperlink : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKHyperlink {
    Z_MAP_BEGIN(DKHyperlink)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKHyperlink)
    Z_MAP_END
public:
    /// The manager belongs to the document and outlives its links.
    explicit DKHyperlink(DKHyperlinkMgr *manager);

    const WCHAR *GetAddress() override { return textProperty(Address); }
    HRESULT SetAddress(const WCHAR *address) override;
    const WCHAR *GetSubAddress() override { return textProperty(SubAddress); }
    HRESULT SetSubAddress(const WCHAR *address) override { return setTextProperty(SubAddress, address); }
    const WCHAR *GetScreenTip() override { return textProperty(ScreenTip); }
    HRESULT SetScreenTip(const WCHAR *tip) override { return setTextProperty(ScreenTip, tip); }
    const WCHAR *GetTextToDisplay() override { return textProperty(TextToDisplay); }
    HRESULT SetTextToDisplay(const WCHAR *text) override { return setTextProperty(TextToDisplay, text); }
    drawing::DlFill *GetHlinkColor() override { return objectProperty<drawing::DlFill>(LinkColor); }
    HRESULT SetHlinkColor(drawing::DlFill *color) override { return setObjectProperty(LinkColor, color); }
    drawing::DlFill *GetFolHlinkColor() override { return objectProperty<drawing::DlFill>(FollowedColor); }
    HRESULT SetFolHlinkColor(drawing::DlFill *color) override { return setObjectProperty(FollowedColor, color); }
    int GetOption() override { return intProperty(Option); }
    HRESULT SetOption(int option) override { return setIntProperty(Option, option); }
    HRESULT Clone(IKHyperlink **out) override;
    int Equals(IKHyperlink *other) override;

private:
    enum Property { Address, SubAddress, ScreenTip, TextToDisplay, LinkColor, FollowedColor, Option };
    DKHyperlinkMgr *m_manager;
};
