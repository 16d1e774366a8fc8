#pragma once
#include "core/base/core_object.h"
#include "core/edit/drawing_session.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/model/document/document_layer.h"

#include <QObject>

#include <memory>

class IMVCSelectionData;
class KVDocumentWindow;
class VynDocumentSelection;

/// What is selected in a document window. Keeps nothing itself: the document has a selection for every window. Tells
/// its listeners once when several things change together.
class KVSelection : public KCoreObject<vynoldapi::Selection>,
                    public IKSelection,
                    public IKSelectionInfo,
                    public ISelectionEventHost,
                    public ISelectionListener {
    Z_MAP_BEGIN(KVSelection)
    Z_ITEM(vynoldapi::Selection)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKSelection)
    Z_ITEM(IKSelectionInfo)
    Z_ITEM(ISelectionEventHost)
    Z_MAP_END
public:
    void init(KVDocumentWindow *window);
    void _OnDestroy() override;

    /// The caller owns the snapshot; null when nothing is worth restoring.
    IMVCSelectionData *snapshot() const;
    void restore(const IMVCSelectionData *snapshot);

    /// Makes the notes or handout master what the window shows.
    void showPageMaster(int category);
    /// Brings the normal slides back, at the slide with that number from 1 when none is shown.
    void showSlides(int index);

    // vynoldapi::Selection
    HRESULT get_Type(int32_t *result) override;
    HRESULT get_HasChildShapeRange(VARIANT_BOOL *result) override { return HasChildShapeRange(result); }
    HRESULT Cut() override;
    HRESULT Copy() override;
    HRESULT Delete() override;
    HRESULT Unselect() override;

    // IKSelection
    HRESULT GetFlag(int *out) override;
    HRESULT HasSelection(VARIANT_BOOL *out) override;
    HRESULT CancelSelection() override { return Unselect(); }
    HRESULT HasChildShapeRange(VARIANT_BOOL *out) override;

    // IKSelectionInfo
    int GetSelectionType() override;
    int GetContainerKind() override;
    HRESULT GetDisplayedSlide(ISlide **out) override;
    HRESULT GetDisplayedMaster(IMasterBase **out) override;
    std::vector<ISlide *> GetSelectedSlides() override;
    std::vector<IMasterBase *> GetSelectedMasters() override;
    HRESULT SelectSlide(ISlide *slide, int add) override;
    HRESULT SelectMaster(IMasterBase *master, int add) override;
    void ClearSlideRange() override;
    void ClearMasterRange() override;

    // ISelectionEventHost
    HRESULT Advise(ISelectionEvent *listener, int hold) override;
    HRESULT Unadvise(ISelectionEvent *listener) override;
    void BeginBatch() override { ++m_batches; }
    void EndBatch() override;
    void FireSelectionChanged(unsigned flags) override;

    void selectionChanged(AbstractLayer *layer) override;

protected:
    IKDocument *document() const; ///< null once the window is gone
    int selectionKey() const;
    /// Where the chain of active layers ends.
    AbstractLayer *innermostLayer() const;
    /// Also the one whose text is being edited.
    QList<drawing::AbstractShape *> selectedShapes() const;

private:
    enum Pending { Nothing, OnlyText, Anything };

    VynDocumentSelection *documentSelection() const;
    HRESULT run(unsigned command);
    void tellPending();

    struct Listener {
        ISelectionEvent *listener;
        bool held;
    };
    KVDocumentWindow *m_window = nullptr;
    std::vector<Listener> m_listeners;
    std::unique_ptr<QObject> m_later; ///< receives the call that tells of changes
    int m_batches = 0;
    Pending m_pending = Nothing;
    bool m_posted = false;
};

