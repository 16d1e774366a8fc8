#pragma once
// What is selected in a document window, in terms of the model. Out-parameters come with a reference.
#include "core/base/ptr.h"

#include <vector>

struct IMasterBase;
struct ISlide;

/// What the selection is made of, in the numbers of scripts.
enum SelectionType { NothingSelected = 0, SlidesSelected = 1, ShapesSelected = 2, TextSelected = 3, CellsSelected = 5 };

struct IKSelectionInfo : IUnknown {
    /// Whose shapes the window shows.
    enum Container { NoContainer = 0, SlideContainerShown = 1, MasterContainerShown = 2 };

    virtual int GetSelectionType() = 0;
    virtual int GetContainerKind() = 0;
    /// S_FALSE and null when the window shows no slide.
    virtual HRESULT GetDisplayedSlide(ISlide **out) = 0;
    /// A master or layout.
    virtual HRESULT GetDisplayedMaster(IMasterBase **out) = 0;

    /// In the order of the document, borrowed.
    virtual std::vector<ISlide *> GetSelectedSlides() = 0;
    virtual std::vector<IMasterBase *> GetSelectedMasters() = 0;
    /// Shows the slide and selects it, alone unless `add`.
    virtual HRESULT SelectSlide(ISlide *slide, int add) = 0;
    virtual HRESULT SelectMaster(IMasterBase *master, int add) = 0;
    virtual void ClearSlideRange() = 0;
    virtual void ClearMasterRange() = 0;
};
Z_IID(IKSelectionInfo, "6206E15C-DFC2-4C7B-971D-D7259EA3FEA3")

struct ISelectionEventHost;

struct ISelectionEvent : IUnknown {
    /// 1: only the selected text is another.
    virtual void OnSelectionChanged(ISelectionEventHost *host, unsigned flags) = 0;
};
Z_NAMED_IID(ISelectionEvent)

struct ISelectionEventHost : IUnknown {
    /// hold: with a reference. S_FALSE when it listens already.
    virtual HRESULT Advise(ISelectionEvent *listener, int hold) = 0;
    virtual HRESULT Unadvise(ISelectionEvent *listener) = 0;
    // Between the two, changes are gathered and told once at the end; nests.
    virtual void BeginBatch() = 0;
    virtual void EndBatch() = 0;
    virtual void FireSelectionChanged(unsigned flags) = 0;
};
Z_IID(ISelectionEventHost, "7E0444E4-C8D4-4A7A-8D37-F7DF59C851E9")

/// Gathers the news of a scope.
class KSelectionBatch {
public:
    explicit KSelectionBatch(ISelectionEventHost *host)
        : m_host(host)
    {
        if (m_host)
            m_host->BeginBatch();
    }
    ~KSelectionBatch()
    {
        if (m_host)
            m_host->EndBatch();
    }
    KSelectionBatch(const KSelectionBatch &) = delete;

private:
    const zbase::tv_stdptr<ISelectionEventHost> m_host;
};
