#pragma once
#include "core/base/ptr.h"
#include "core/layer/context.h"
#include "core/layer/layer.h"
#include "core/layer/model.h"
#include "vyn/model/slides/slide_id.h"

#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

class DKSlideMaster;
struct PageOrigin;
class KTextEnv;
class SlideLayer;
class VynShapeTree;
struct IColorSchemeData;
struct IKDrawingCanvas;
struct ISlideBase;

/// One view of one slide, with the slide's theme.
class SlideContext : public AbstractContext {
public:
    virtual ISlideBase *getSlide() const = 0;
    /// Shows the slide with another theme; null ends that.
    virtual void setTheme(drawing::IThemeAgent *theme) = 0;
};

class VynSlideGlobalData : public AbstractGlobalData {
public:
    explicit VynSlideGlobalData(SlideLayer *slide);
    ~VynSlideGlobalData() override;

    IKTextEnv *getTextEnv() override;
    drawing::IThemeAgent *getThemeAgent() override;
    bool getFlag(int key) override;
    void setFlag(int key, bool value) override;

private:
    SlideLayer *m_slide;
    zbase::tv_stdptr<KTextEnv> m_textEnv;
    std::unordered_map<int, bool> m_flags;
};

/// The model side of every kind of slide: its shapes, its views, and what happens when it changes.
class SlideLayer : public AbstractModel, public DefaultLayer {
public:
    static std::atomic<int> s_class_type_counter;

    explicit SlideLayer(ISlideBase *slide);
    ~SlideLayer() override;

    int getModelType() const override { return getLayerType(); }

    ISlideBase *getSlide() const { return m_slide; }
    /// Null until the slide is set up.
    VynShapeTree *getShapeTree() const { return m_shapeTree; }
    VynShapeTree *createShapeTree();

    /// The slide's own context for a view; the slide owns it. A second one for the same view replaces the first.
    AbstractContext *allotContext(AbstractContext *viewContext);
    AbstractSelection *createSelection(int selectionId) override;
    AbstractGlobalData *getGlobalData() override;
    void onSelfAfterTransaction(ZavTransactionType type) override;

    void onBackgroundChanged();
    /// Refreshes the slide and all that follow it.
    void onThemeChanged();
    HRESULT createThemeChangeCommand(IKTransCommand **out);

    /// Null for pages that were made here.
    const std::shared_ptr<const PageOrigin> &origin() const { return m_origin; }
    void setOrigin(std::shared_ptr<const PageOrigin> origin) { m_origin = std::move(origin); }

    enum DisplaySlideChangeState { Shown = 0, Hidden = 1 };
    /// The window with that selection id shows the slide now, or no longer.
    void onDisplaySlideChanged(int selectionId, DisplaySlideChangeState state);

    // The slide's data record, as the kinds of slides keep it. These do not ask whether the document may be changed.
    virtual HRESULT initContent() = 0;
    virtual HRESULT queryDrawingCanvas(IKDrawingCanvas **out) = 0;
    virtual int getSlideId() = 0;
    virtual HRESULT setSlideId(int id) = 0;
    virtual int getLayoutType() = 0;
    virtual HRESULT setLayoutType(int type) = 0;
    /// The id of the slide that this one follows; 0 for none.
    virtual HRESULT setFollowId(int id) = 0;
    virtual int getFollowId() = 0;
    virtual SlideLayer *getFollowedLayer() = 0;
    virtual HRESULT putColorSchemeData(IColorSchemeData *data) = 0;
    virtual HRESULT queryColorSchemeData(IColorSchemeData **out) = 0;
    virtual HRESULT setDeleted(int deleted) = 0;
    virtual int isDeleted() = 0;
    /// Theme and text styles of a master, handout master or notes master. Null for all others.
    virtual DKSlideMaster *getMasterRecord() = 0;
    /// The document closes.
    virtual void terminate() { }

private:
    std::vector<AbstractContext *> viewsOfWindow(int selectionId) const;
    void forgetLongUnseen(int selectionId);

    ISlideBase *m_slide;
    VynShapeTree *m_shapeTree = nullptr;
    std::unique_ptr<VynSlideGlobalData> m_globalData;
    std::map<int, std::unique_ptr<AbstractContext>> m_contexts; ///< by visual descriptor
    std::shared_ptr<const PageOrigin> m_origin;
    int64_t m_lastSeen = 0; ///< in the order in which windows left slides
    int64_t m_letters = 0; ///< in its texts when it was left
};
