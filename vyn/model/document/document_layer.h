#pragma once
#include "core/layer/root_model.h"
#include "vyn/model/slides/slide_id.h"

#include <map>
#include <memory>
#include <set>
#include <unordered_map>

class IPresentationHost;
class SlideLayer; // vyn/model/slides/slide_layer.h
struct IKDocument;
struct IPresentation;

/// All slides of one category, in order.
class SlideContainer : public AbstractModel, public DefaultLayer {
public:
    explicit SlideContainer(int category);

    int getModelType() const override { return ModelType::SlideContainer; }
    int getLayerType() const override { return LayerType::SlideContainer; }
    int category() const { return m_category; }

    /// Null outside 0 .. count - 1.
    SlideLayer *slideAt(int index) const;
    SlideLayer *slideById(int id) const;
    int indexOfId(int id) const; ///< -1 when absent

    AbstractSelection *createSelection(int selectionId) override;
    void onLayerAfterRemoveModel(AbstractModel *model) override;

private:
    const int m_category;
    mutable int m_lastFound = 0; ///< who asks for a slide or layout mostly asks again, or for the next
    mutable std::unordered_map<int, int> m_lastPlaces; ///< by id, as far as somebody asked
};

/// Hears of everything that is selected or left in one window, from slides down to text.
class ISelectionListener {
public:
    virtual void selectionChanged(AbstractLayer *layer) = 0;

protected:
    ~ISelectionListener() = default;
};

class VynDocumentLayer;

class VynDocumentGlobalData : public AbstractGlobalData {
public:
    explicit VynDocumentGlobalData(VynDocumentLayer *document);

    IKDataLayer *getDataLayer() override;
    bool getFlag(int key) override;
    void setFlag(int key, bool value) override;

private:
    VynDocumentLayer *m_document;
    std::map<int, bool> m_flags;
};

/// The root of a presentation's models: one container for each category of slides, made when the first one comes.
class VynDocumentLayer : public AbstractRootModel {
public:
    VynDocumentLayer();
    ~VynDocumentLayer() override;

    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }

    SlideContainer *getSlideCat(int category) const; ///< null while there is none
    SlideLayer *getSlide(int category, int index) const;
    SlideLayer *getSlideById(int id) const;
    int getSlideIndex(int id) const; ///< -1 when absent
    int getSlideCount(int category) const;
    /// Index -1 appends.
    HRESULT insertSlide(int category, int index, SlideLayer *layer);

    /// The presentation's automation object, in two roles; it owns this layer. Both null for a document without one.
    void setDocument(IKDocument *document, IPresentationHost *host);
    IKDocument *getDocument() const { return m_document; }
    IPresentationHost *host() const { return m_host; }
    virtual IPresentation *getPresentation() { return nullptr; }
    /// Expires with this layer, for galleries and caches that may outlive it.
    std::weak_ptr<const void> life() const { return m_life; }

    /// One for each window; null takes it away.
    void setSelectionListener(int selectionId, ISelectionListener *listener);
    void onSelectionBelowChanged(AbstractLayer *layer, int selectionId) override;

    void setRollBackState(bool rollingBack) { m_rollingBack = rollingBack; }

    /// A slide has another layout now, or a layout another master: its shapes are told after the transaction.
    void onSlideLayerFollowChanged(SlideLayer *layer);

    AbstractGlobalData *getGlobalData() override;
    AbstractContext *getActiveContext() override;
    AbstractContext *getApiContext() override;
    AbstractContext *createImgGenDocEnv() override;
    /// Views lie above the models; they say here how a document is shown that no pane shows: the maker attaches a
    /// control and a visual for the context.
    using OffScreenMaker = void (*)(VynDocumentLayer *layer, AbstractContext *context);
    static void setOffScreenMaker(OffScreenMaker maker);
    AbstractSelection *createSelection(int selectionId) override;
    void setTransactionState(int state) override;
    void doAfterTransaction(ZavTransactionType type) override;
    bool duringTransactionGenerativeProcess() override;
    bool enableModelNotify(AbstractModel *model, unsigned flags) override;

protected:
    /// To the gap before `target`, counted before the slide is taken out. S_FALSE when it is there already.
    HRESULT moveSlide(int category, int target, int source);
    HRESULT removeSlide(SlideLayer *layer);
    /// The document closes.
    void termSlides();

private:
    SlideContainer *addSlideCat(int category);
    AbstractContext *fallbackContext();
    bool hasMedia();
    void keepAnimations();

    const std::shared_ptr<const void> m_life = std::make_shared<char>();
    IKDocument *m_document = nullptr;
    IPresentationHost *m_host = nullptr;
    std::map<int, ISelectionListener *> m_selectionListeners;
    std::set<int> m_changedPages; ///< ids of slides and layouts that follow another page now
    std::vector<int> m_slidesBefore; ///< their ids when the transaction began, if there are media
    AbstractContext *m_fallbackContext = nullptr;
    bool m_rollingBack = false;
};
