/*
 * Declares a presentation that offers several interfaces through one object and one reference
 * count. Slides, designs, layouts, page setup and rights are small parts held by value; they
 * forward QueryInterface, AddRef and Release to their owner and work on its slide lists and
 * records. The owner inherits those lists from VynDocumentLayer and keeps its records below one
 * root record. Objects come from create, which also runs init, and holders call terminate before
 * they drop the last reference. Changes depend on the rights that canEdit reads.
 */
#pragma once
#include "core/base/ptr.h"
#include "core/base/read_contents.h"
#include "core/runtime/document_properties.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"

// Named ahead, since the parts point to their owner while the owner contains the parts and needs
// them complete.
class KPresentation;

/// A face of the presentation in an object of its own, since several of them have operations of the same name.
template <class I>
class KPresentationPart : public I {
public:
    // Only stores the pointer. The owner is still under construction at this moment, so a part
    // must not call it from here.
    explicit KPresentationPart(KPresentation *owner)
        : m_owner(owner)
    {
    }
    // Defined at the end of the header, where KPresentation is complete and can be called.
    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override;
    uint32_t Release() override;

protected:
    // Not counted: the part is a member of the owner and dies with it, and a counted reference
    // would keep both alive forever.
    KPresentation *const m_owner;
};

// Slides in their order. The slides themselves lie in the owner's list for CategorySlide; the part
// adds what a change brings with it, which is their place in the sections and the calls to the
// sinks.
class KSlidesPart final : public KPresentationPart<ISlides> {
public:
    using KPresentationPart::KPresentationPart;
    HRESULT getCount(int *out) override;
    // layoutId is the id of the layout to follow, not a position. With inheritDesign the slide
    // before the new one may lead to another layout, from its own master.
    HRESULT insert(int index, int layoutId, ISlide **out, int inheritDesign) override;
    HRESULT remove(ISlide *slide) override;
    // Gives the plain pointer without a reference for the caller, and null where the list has no
    // slide.
    ISlide *item(int index) override;
    HRESULT getItem(int index, ISlide **out) override;
    // Goes by the id of the slide's layer, not by comparing pointers. A slide that is not found
    // leaves a negative number in out besides the error.
    HRESULT indexOf(ISlide *slide, int *out) override;
    int isNormalSlideId(int id) override;
    HRESULT getById(int id, ISlide **out) override;
    HRESULT move(int from, int to) override;
    // out receives the position that removeSink wants later. With two sinks present the third gets
    // 2, even if the first has been removed meanwhile.
    HRESULT addSink(ISlidesEvents *sink, int *out) override;
    HRESULT removeSink(int position) override;

private:
    std::vector<zbase::tv_stdptr<ISlidesEvents>> m_sinks; ///< null where one was removed: positions stay valid
};

// Masters with the layouts that follow them. Positions here count masters alone; layouts are
// reached through their master or through KSlideLayoutsPart.
class KDesignsPart final : public KPresentationPart<IDesigns> {
public:
    using KPresentationPart::KPresentationPart;
    // out has to point somewhere, here and in the next count; neither tests it.
    HRESULT getCount(int *out) override;
    // Over the whole presentation: two masters with 11 and 3 layouts give 16.
    HRESULT getMasterAndLayoutCount(int *out) override;
    IDesign *item(int index) override;
    // out may be null for a caller that only wants the master added, unlike in insert of the
    // slides.
    HRESULT add(int index, IMaster **out) override;
    IMaster *masterItem(int index) override;
    HRESULT getDesign(int index, IDesign **out) override;
    // Tests the right to change and tells the sinks of the deletion, then leaves the work to
    // removeDesign.
    HRESULT deleteDesign(IDesign *design) override;
    HRESULT move(int from, int to) override;
    HRESULT addSink(IDesignsEvents *sink, int *out) override;
    HRESULT removeSink(int position) override;
    // A slide master takes its layouts along; a master of another kind goes alone.
    HRESULT removeDesign(IMasterBase *master) override;

private:
    // Emptied slots stay here as well, so that positions given out earlier keep their meaning.
    std::vector<zbase::tv_stdptr<IDesignsEvents>> m_sinks;
};

// The layouts of all masters share one list in the owner. Counts and items for one master are
// found by walking that list, so their cost grows with the number of layouts in the presentation.
class KSlideLayoutsPart final : public KPresentationPart<ISlideLayouts> {
public:
    using KPresentationPart::KPresentationPart;
    int getCount(IMaster *master) override;
    // Gives the base type and no reference, while getItem casts to the layout and hands it out.
    ISlideBase *item(IMaster *master, int index) override;
    HRESULT getItem(IMaster *master, int index, ISlideLayout **out) override;
    HRESULT insert(int index, IMaster *master, ISlideLayout **out) override;
    // The same as insert with the index -1.
    HRESULT append(IMaster *master, ISlideLayout **out) override;
    HRESULT move(int from, int to) override;
};

// Reads and writes the page setup record. This part is not among the friends of KPresentation and
// gets by with public members such as pageSetupRecord and canEdit.
class KPageSetupPart final : public KPresentationPart<IPageSetup> {
public:
    using KPresentationPart::KPresentationPart;
    HRESULT getSlideSizeKind(int *out) override;
    HRESULT setSlideSizeKind(int kind) override;
    HRESULT getSlideHeight(float *out) override;
    HRESULT setSlideHeight(float height) override;
    HRESULT getSlideWidth(float *out) override;
    HRESULT setSlideWidth(float width) override;
    HRESULT getFirstSlideNumber(int *out) override;
    HRESULT setFirstSlideNumber(int number) override;
    HRESULT getNotesOrientation(int *out) override;
    HRESULT setNotesOrientation(int orientation) override;
    HRESULT getNotesWidth(float *out) override;
    HRESULT setNotesWidth(float width) override;
    HRESULT getNotesHeight(float *out) override;
    HRESULT setNotesHeight(float height) override;
    HRESULT getSetupValue6(int *out) override;
    HRESULT setSetupValue6(int value) override;
    HRESULT getPageWidth(float *out) override;
    HRESULT setPageWidth(float width) override;
    HRESULT getPageHeight(float *out) override;
    HRESULT setPageHeight(float height) override;

private:
    // A template without a body in this header, so it can be used only where its definition is
    // seen.
    template <class T>
    HRESULT get(int property, T *out) const;
    // Takes whole numbers, although lengths arrive as float: setters of lengths have to convert
    // before they call it. The guard is on unless a caller turns it off.
    HRESULT set(int property, int value, bool guarded = true);
    /// A length of the notes page; the printed page follows its orientation.
    HRESULT setNotesLength(int property, int value);
};

// A friend of the owner because the rights it reads and sets are a private member there.
class KRightInfoPart final : public KPresentationPart<IPresentRightInfo> {
public:
    using KPresentationPart::KPresentationPart;
    HRESULT getRightInfo(RightsPair *out) override;
    HRESULT setRightInfo(const RightsPair *rights) override;
};

/// One open presentation: the root of its models and the holder of its records. All its interfaces share the model's
/// reference count.
class KPresentation : public VynDocumentLayer, public IPresentation {
public:
    /// With one reference for the caller.
    static HRESULT create(IKDataLayer *layer, KPresentation **out);

    // Null while there is no root record or no document below it, so users of the result check it
    // first.
    DKDocument *document() const { return m_data ? m_data->objectProperty<DKDocument>(DKPresentationData::Document) : nullptr; }
    /// ofSlides: the anchor of slides, masters and layouts, else that of notes pages.
    HRESULT getDocumentService(IKClientAnchor **out, int ofSlides);
    DKSlideIdMgr *getSlideIdManager() const;
    // Only the first value of the pair counts, and anything but 0 permits changes. Operations that
    // change slides ask this before they touch the list, so that a refusal leaves nothing half
    // done.
    bool canEdit() const { return m_rights.first != 0; }
    /// Kept by whoever reads them for its tables.
    std::shared_ptr<void> tableStyles;
    /// Some pages or shapes that people copied: there are more slides than it has.
    bool isPart = false;
    /// Tells open presentations apart, also those of other processes.
    const QString &identity() const { return m_identity; }
    /// What its file held: the same on all days on which people copy some of its slides. The identity of one without a file.
    QString origin() const;
    /// contents: where they are known by now.
    void setOrigin(const QString &path, const ReadContents::Digest &contents);
    /// Null for a document without records.
    DKPageSetup *pageSetupRecord() const { return document() ? document()->objectProperty<DKPageSetup>(DKDocument::PageSetup) : nullptr; }
    // Not an operation of IPresentation: holders of that interface query for ISlideLayouts
    // instead.
    ISlideLayouts *slideLayouts() { return &m_layouts; }

    HRESULT QueryInterface(const GUID &id, void **out) override;
    // The count lives in VynDocumentLayer. These two overrides join it to the interface, and the
    // parts forward to them.
    uint32_t AddRef() override { return static_cast<uint32_t>(incRef()); }
    uint32_t Release() override { return static_cast<uint32_t>(decRef()); }

    // Answers for the VynDocumentLayer base, whose users can reach the interface without a cast.
    IPresentation *getPresentation() override { return this; }

    // IPresentation
    ISlides *slides() override { return &m_slides; }
    // Such pairs differ in form: the short one returns the plain address, the one with out goes
    // through handOut and reports a result.
    HRESULT getSlides(ISlides **out) override;
    IDesigns *designs() override { return &m_designs; }
    HRESULT getDesigns(IDesigns **out) override;
    IHandoutMaster *handoutMaster() override;
    HRESULT getHandoutMaster(IHandoutMaster **out) override;
    HRESULT createHandoutMaster(IHandoutMaster **out, int defaultTheme) override;
    INotesMaster *notesMaster() override;
    HRESULT getNotesMaster(INotesMaster **out) override;
    HRESULT createNotesMaster(INotesMaster **out, int defaultTheme) override;
    HRESULT newDefaultNotesMaster(INotesMaster **out) override;
    HRESULT newDefaultHandoutMaster(IHandoutMaster **out) override;
    IPageSetup *pageSetup() override { return &m_pageSetup; }
    HRESULT getPageSetup(IPageSetup **out) override;
    HRESULT getPrintOptions(IPrintOption **out) override;
    // The destructor does not call this, so whoever owns the presentation does it before the last
    // release.
    HRESULT terminate() override;
    HRESULT getSlideShowSettings(ISlideShowSettings **out) override;
    HRESULT createSlideShowSettings(ISlideShowSettings **out) override;
    HRESULT getMruColors(IKMruColors **out) override;
    HRESULT createMruColors(IKMruColors **out) override;
    HRESULT getGridDistance(float *out) override;
    HRESULT setGridDistance(float distance) override;
    HRESULT getDrawingDataManager(IKDrawingDataMgr **out) override;
    HRESULT setDrawingDataManager(IKDrawingDataMgr *manager) override;
    HRESULT getSlideAnchor(IKClientAnchor **out) override;
    HRESULT getNotesAnchor(IKClientAnchor **out) override;
    int headerFooterOnTitleSlide() override;
    HRESULT setHeaderFooterOnTitleSlide(int show) override;
    HRESULT getFontTable(IKFontTable **out) override;
    HRESULT getPictureBullets(IKPicBulletMgr **out) override;
    int getDefaultLanguage() override;
    HRESULT setDefaultLanguage(int language) override;
    int getEastAsianLanguage() override;
    HRESULT setEastAsianLanguage(int language) override;
    HRESULT getTextFilter(IKTextFilter **out) override;
    HRESULT createDefaultTextStyles(IKTextInShapeStyles **out, int kind) override;
    HRESULT getDefaultTextStyles(IKTextInShapeStyles **out) override;
    const WCHAR *getNoBreakBefore() override;
    HRESULT setNoBreakBefore(const WCHAR *characters) override;
    const WCHAR *getNoBreakAfter() override;
    HRESULT setNoBreakAfter(const WCHAR *characters) override;
    HRESULT setDocumentEventHost(IUnknown *host) override;
    HRESULT createActionSettings(IKActionSettingsImpl **out) override;
    HRESULT getCryptDocument(IUnknown **out) override;
    IKDocumentProperties *documentProperties(int kind) override;
    HRESULT setDocumentPart17(IUnknown *part) override;
    int hasVbaProject() override;
    HRESULT setVBAStorage(IUnknown *storage) override;
    HRESULT getVBAStorage(IUnknown **out) override;
    HRESULT hyperlinkManager(IKHyperlinkMgr **out) override;
    HRESULT getModelChangedFlag(int *out) override;
    HRESULT setModelChangedFlag(int value) override;
    HRESULT getDefaultTableStyle(int *out) override;
    HRESULT setDefaultTableStyle(int index) override;
    int getDataValue(int number) override;
    HRESULT setDataValue(int number, int value) override;
    int getDataFlag(int bit) override;
    HRESULT setDataFlag(int bit, int on) override;
    float getValue9Thousandths() override;
    HRESULT setValue9Thousandths(float value) override;
    const WCHAR *getDataText11() override;
    HRESULT setDataText11(const WCHAR *text) override;
    HRESULT beginUpdateScope() override;
    HRESULT endUpdateScope() override;
    // A count rather than a flag, so an inner scope that ends does not end the outer one.
    int isInUpdateScope() override { return m_updateScope > 0; }
    HRESULT setGuideLines(int which, IUnknown *guides) override;
    HRESULT getGuideLines(int which, IUnknown **out) override;
    HRESULT getCommentAuthors(ICommentAuthors **out) override;
    HRESULT createTheme(ITheme **out) override;
    HRESULT getSections(ISections **out) override;
    int sectionsEnabled() override { return m_sectionsEnabled; }
    HRESULT setSectionsEnabled(int enabled) override;
    HRESULT getSorterView(IViewBase **out) override;
    // Null until getSorterView has made the view; the short forms for the other views likewise
    // create nothing.
    IViewBase *sorterView() override { return m_views[SorterView].get(); }
    HRESULT getOutlineView(IViewBase **out) override;
    IViewBase *outlineView() override { return m_views[OutlineView].get(); }
    HRESULT getNotesView(IViewBase **out) override;
    IViewBase *notesView() override { return m_views[NotesView].get(); }
    HRESULT getSlideView(IViewBase **out) override;
    IViewBase *slideView() override { return m_views[SlideView].get(); }
    HRESULT getNotesTextView(IViewBase **out) override;
    IViewBase *notesTextView() override { return m_views[NotesTextView].get(); }
    HRESULT getNormalView(INormalView **out) override;
    VynDocumentLayer *documentLayer() override { return this; }
    HRESULT removeSlideLayer(ISlideBase *slide) override;
    IKDataLayer *getDataLayer() override;
    HRESULT appendNumber(int number) override;
    // A reference to the member itself: changes by the caller change the presentation's list, and
    // it lasts no longer than the presentation. The same holds for tempFiles.
    std::vector<int> &appendedNumbers() override { return m_numbers; }
    QStringList &tempFiles() override { return m_tempFiles; }
    HRESULT appendTempFile(const QString &path) override;
    HRESULT createTextInShapeStyles(IKTextInShapeStyles **out) override;
    int embedFonts() override;
    HRESULT setEmbedFonts(int embed) override;
    int embedUsedCharactersOnly() override { return m_embedUsedOnly; }
    HRESULT setEmbedUsedCharactersOnly(int only) override;
    int getStoredValue(char name) override;
    HRESULT setStoredValue(char name, int value) override;
    int getStoredFlag(int number) override;
    HRESULT setStoredFlag(int number, int value) override;
    HRESULT setTags(IKTags *tags) override;
    HRESULT getTags(IKTags **out, int create) override;
    HRESULT setAttachedObject(IUnknown *object) override;
    // Borrowed from the member, so a caller that keeps it longer takes a reference.
    IUnknown *attachedObject() override { return m_attachedObject.get(); }
    HRESULT getMathSettings(IUnknown **out) override;
    HRESULT setMathSettings(IUnknown *settings) override;
    // The root record, under which the document, the slide ids and the comment authors are stored.
    zav::KDTDAtom *getRecord() override { return m_data.get(); }

private:
    // These parts may reach private members of their owner. A new part that needs no more than the
    // public ones can stay off this list.
    friend class KSlidesPart;
    friend class KDesignsPart;
    friend class KSlideLayoutsPart;
    friend class KRightInfoPart;

    // Private together with the destructor: objects are made by create alone, so init is not
    // forgotten, and they end only through their count.
    explicit KPresentation(IKDataLayer *layer);
    ~KPresentation() override;
    // The half of construction that can fail, kept apart because a constructor has no result to
    // return.
    HRESULT init();

    // The values are positions in m_views. ViewKindCount gives the size of that array, so a new
    // kind goes before it.
    enum ViewKind { OutlineView, SorterView, NotesView, SlideView, NotesTextView, ViewKindCount };
    HRESULT getView(ViewKind kind, IViewBase **out);
    // Named values instead of a bool, so that a call to setData shows whether it heeds the rights.
    enum Guard { Guarded, Unguarded };
    /// Writes to the root record; guarded: only while the document may be changed.
    HRESULT setData(int property, int value, Guard guard);

    // The parts receive this before the other members exist, which works because they only store
    // it. Their addresses are handed out as interfaces, so they stay members by value and are not
    // replaced.
    KSlidesPart m_slides { this };
    KDesignsPart m_designs { this };
    KSlideLayoutsPart m_layouts { this };
    KPageSetupPart m_pageSetup { this };
    KRightInfoPart m_rightInfo { this };

    // Made once in the constructor from a new GUID and constant from then on.
    const QString m_identity;
    // Not valid until setOrigin is called; from then on it may still be a computation that waits
    // for its first reader.
    ReadContents::Digest m_origin;
    // Declared before the records and views, and members are destroyed in reverse order, so the
    // layer is released after what was built on it.
    const zbase::tv_stdptr<IKDataLayer> m_layer;
    zbase::tv_stdptr<DKPresentationData> m_data;
    zbase::tv_stdptr<IPrintOption> m_printOptions;
    zbase::tv_stdptr<IKClientAnchor> m_notesAnchor;
    // Texts copied elsewhere may keep the filter beyond the presentation, so the destructor takes
    // its slide away.
    zbase::tv_stdptr<IKTextFilter> m_textFilter;
    zbase::tv_stdptr<IUnknown> m_cryptDocument, m_vbaStorage, m_attachedObject, m_mathSettings;
    zbase::tv_stdptr<IUnknown> m_guideLines[2];
    zbase::tv_stdptr<INormalView> m_normalView;
    // Empty at first and filled one by one in getView.
    zbase::tv_stdptr<IViewBase> m_views[ViewKindCount];
    zbase::tv_stdptr<IKDocumentProperties> m_properties[3];
    zbase::tv_stdptr<IKMruColors> m_mruColors;

    std::vector<int> m_numbers;
    QStringList m_tempFiles;
    // canEdit reads the first value with every question, so a change of rights takes effect at
    // once.
    RightsPair m_rights;
    int m_updateScope = 0;
    // On from the start, unlike the font switches below.
    int m_sectionsEnabled = 1;
    int m_embedFonts = 0, m_embedUsedOnly = 0;
    int m_storedValues[6] = {}; ///< A to F
    int m_storedFlags[4] = {};
};

// Asking a part is the same as asking the presentation, so from any face one can get to any other.
template <class I>
HRESULT KPresentationPart<I>::QueryInterface(const GUID &id, void **out)
{
    return m_owner->QueryInterface(id, out);
}
template <class I>
uint32_t KPresentationPart<I>::AddRef()
{
    return m_owner->AddRef();
}
// May destroy the owner and this part with it, so nothing may touch the part after the call.
template <class I>
uint32_t KPresentationPart<I>::Release()
{
    return m_owner->Release();
}
