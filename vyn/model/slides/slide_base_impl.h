#pragma once
#include "core/base/ptr.h"
#include "vyn/model/design/slide_theme.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_data.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/view_layers.h"

/// What all kinds of slides share: the interface I of one kind, over the slide's models and its data record.
/// The record holds everything that is saved; a kind's class adds only what the session needs.
template <class I>
class KSlideBaseImpl : public I, public SlideLayer {
public:
    // Counted as a model.
    uint32_t AddRef() override { return static_cast<uint32_t>(this->incRef()); }
    // The counterpart of the incRef in QueryInterface: interface pointers and model references
    // share one count.
    uint32_t Release() override { return static_cast<uint32_t>(this->decRef()); }
    HRESULT QueryInterface(const GUID &id, void **out) override;

    HRESULT getSlideId(int *out) override;
    HRESULT setSlideNumber(int number) override;
    IKDrawingCanvas *getDrawingCanvas() override;
    HRESULT queryDrawingCanvas(IKDrawingCanvas **out) override;
    // Both bases declare this method. The qualified call is needed, as an unqualified one would
    // call itself without end.
    VynShapeTree *getShapeTree() override { return SlideLayer::getShapeTree(); }

    VynBackground *getBackground(int create) override;
    VynBackground *getEffectiveBackground() override;
    HRESULT removeBackground() override;
    HRESULT ensureBackground() override;
    HRESULT getIndex(int *out) override;

    HRESULT getColorSchemeData(IColorSchemeData **out) override;
    HRESULT setColorSchemeData(IColorSchemeData *data) override;
    const drawing::SchemeColorMapping *getSchemeColorMapping() override;
    HRESULT setSchemeColorMapping(drawing::SchemeColorMapping *mapping) override;
    const drawing::SchemeColorMapping *getEffectiveSchemeColorMapping() override;
    const drawing::ThemeBaseStyles *getThemeOverride() override;
    HRESULT setThemeOverride(drawing::ThemeBaseStyles *styles) override;
    HRESULT setColorOverrides(drawing::ThemeColorScheme *scheme, drawing::SchemeColorMapping *mapping) override;
    // Borrowed: the agent is a member and lives exactly as long as the slide.
    drawing::IThemeAgent *getThemeAgent() override { return &m_themeAgent; }

    HRESULT setFollowMasterBackground(BOOL follow) override;
    BOOL getFollowMasterBackground() override;
    HRESULT setDisplayMasterShapes(int value) override;
    int displayMasterShapes() override { return m_data->intProperty(DKSlideDataBase::DisplayMasterShapes); }
    // Refuses by default. A kind that can be taken out of the document has to override it.
    HRESULT remove() override { return E_FAIL; }

    HRESULT addShapeWithAnchor(int kind, int placeholderType, int placeholderSize, const RECT *anchor, IKShape **out,
        int param1, BOOL keepFormat, int param2) override;
    HRESULT addShape(int kind, int placeholderType, int placeholderSize, const RECT *anchor, IKShape **out, int param1,
        BOOL keepFormat, int param2) override;
    // Has to agree with the real base class, because getFollowedSlide casts to IMasterBase on the
    // strength of this answer.
    bool isMasterKind() override { return std::is_base_of_v<IMasterBase, I>; }
    HRESULT getTimingRoot(ITimingRoot **out) override;

    HRESULT getHeadersFooters(IHeaderFooter **out) override;
    zav::KDTDAtom *getRecord() override { return m_data.get(); }
    HRESULT getHeaderFooterRecord(DKHeaderFooter **out, bool create) override;
    HRESULT getDeleted(int *out) override;
    HRESULT setName(const WCHAR *name) override;
    HRESULT getName(const WCHAR **out) override;
    // The category is not stored by itself but read out of the slide id, so it is only meaningful
    // once an id has been set.
    int getCategory() override { return slideCategoryOf(getSlideId()); }
    IUnknown *getCanvasHost() override { return m_data->objectProperty<IUnknown>(DKSlideDataBase::CanvasHost); }

    IMasterBase *getFollowedSlide() override;
    HRESULT getFollowedMasterBase(IMasterBase **out) override;
    bool canFollowMasterBackground() override { return std::is_same_v<I, ISlideLayout>; }

    HRESULT createClientData(IKShape *shape, IKPresClientData **out) override;
    HRESULT createClientAnchor(IKShape *shape, IKClientAnchor **out) override;
    HRESULT queryPresentationObject(IUnknown **out) override;
    IKTextStyles *getMasterDataLink() override;
    IPresentation *getPresentation() override { return m_presentation; }
    SlideLayer *getSlideLayer() override { return this; }
    void getPlaceholderShapes(std::vector<VynIndividualShape *> &out, PlaceholderType type) override;
    // Null says that there is nothing to add; a kind that offers placeholders overrides this.
    VynIndividualShape *addPlaceholder(PlaceholderType, bool) override { return nullptr; }

    // SlideLayer
    int getLayerType() const override;
    HRESULT initContent() override;
    // The plain read on which the overload with an out-parameter is built. Both have to be
    // declared here, or one would hide the other.
    int getSlideId() override { return m_data->intProperty(DKSlideDataBase::SlideId); }
    HRESULT setSlideId(int id) override { return m_data->setIntProperty(DKSlideDataBase::SlideId, id); }
    int getLayoutType() override { return m_data->intProperty(DKSlideDataBase::LayoutType); }
    HRESULT setLayoutType(int type) override { return m_data->setIntProperty(DKSlideDataBase::LayoutType, type); }
    // Takes the id of the layout or master, not its index; 0 cuts the link, and with it everything
    // that is inherited.
    HRESULT setFollowId(int id) override { return m_data->setIntProperty(DKSlideDataBase::FollowId, id); }
    int getFollowId() override { return m_data->intProperty(DKSlideDataBase::FollowId); }
    SlideLayer *getFollowedLayer() override;
    HRESULT putColorSchemeData(IColorSchemeData *data) override;
    HRESULT queryColorSchemeData(IColorSchemeData **out) override;
    HRESULT setDeleted(int deleted) override { return m_data->setIntProperty(DKSlideDataBase::Deleted, deleted); }
    int isDeleted() override { return m_data->intProperty(DKSlideDataBase::Deleted); }
    // Where this is not null, getMasterDataLink stops climbing and takes the text styles from
    // here.
    DKSlideMaster *getMasterRecord() override { return m_data->objectProperty<DKSlideMaster>(DKSlideDataBase::MasterRecord); }
    void onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index) override;
    void onLayerBeforeRemoveModel(AbstractModel *parent, AbstractModel *model, int index) override;

    /// Sets a new slide up and puts it into the document; index -1 appends.
    virtual HRESULT init(int category, int index);
    // Exchanges only the colours within the theme override; the other styles in it are kept.
    virtual HRESULT setColorScheme(drawing::ThemeColorScheme *scheme);
    /// Normal slides, masters and layouts.
    bool isSlideKind() const;
    /// Of masters without slides: the printed page.
    HRESULT getPageRect(RECT *out);

protected:
    // Static, because a kind's constructor needs the record as an argument before the object
    // exists. The pointer comes with the reference that the constructor adopts, so it must not be
    // released in between.
    template <class Record>
    static Record *createRecord(KPresentation *presentation)
    {
        Record *record = nullptr;
        zav::createAtom(presentation->getDataLayer(), &record);
        return record;
    }
    /// Takes the record over.
    KSlideBaseImpl(KPresentation *presentation, DKSlideDataBase *data);
    // Protected, so that outside code can't delete a slide but has to give its reference back.
    ~KSlideBaseImpl() override = default;

    // Override it to give a kind another class of background; getBackground adopts whatever comes
    // back as a child.
    virtual VynBackground *createBackground();
    // Also false without a presentation, so callers need no null check of their own before they
    // ask.
    bool canEdit() const { return m_presentation && m_presentation->canEdit(); }
    /// Answers the interfaces that a kind adds.
    virtual bool queryFace(const GUID &, void **) { return false; }

    // Not counted, since the slide is the owned side. setSlideNumber, initContent and init need it
    // to be non-null.
    KPresentation *const m_presentation; ///< owns the slide
    // A shortcut into the tree, kept by the two layer hooks; assigning it directly would leave the
    // tree out of step.
    VynBackground *m_background = nullptr; ///< a child model
    // Const, so a slide keeps the same record for life and getRecord stays valid as long as the
    // slide does.
    const zbase::tv_stdptr<DKSlideDataBase> m_data;

private:
    // Declared last: it is built with a pointer to this slide when the presentation and the record
    // are already in place, and destroyed before them.
    KSlideThemeAgent m_themeAgent { this };
};

/// Animation lies above the models; it says here how the timing root of a slide is made.
using TimingRootMaker = HRESULT (*)(ISlideBase *slide, ITimingRoot **out);
// Has to be called before the first getTimingRoot that should succeed. A later call replaces the
// maker for all slides.
void setTimingRootMaker(TimingRootMaker maker);
