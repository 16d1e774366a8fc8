#pragma once
#include "core/base/types.h"

#include <vector>

class QMimeData;
class SlideContainerSelection;
class SlideLayer;
struct IKSectionsStateInfo;
struct IKVynApplication;
struct ISlide;
struct ISlideBase;
struct IPresentation;
struct UilHostBinding;

/// Selects, adds and removes whole pages of a pane: slides, or masters and layouts. Pages count from 1.
///
/// The page that the window shows is not always selected: while an insertion mark stands between two pages, none is.
class IVynSelectTool {
public:
    virtual ~IVynSelectTool() = default;

    virtual int GetItemCount() = 0;
    /// The page that the window shows; 0: none.
    virtual int GetCurrentIndex() = 0;
    /// In the order of the pages.
    virtual std::vector<int> GetSelected() = 0;
    /// Selects a page, or takes it out when it is selected. alone: only that one stays.
    virtual HRESULT AddToSelection(int index, bool alone) = 0;
    /// Selects everything from the current page up to this one. stopShort: not this one itself when it lies before.
    virtual HRESULT ExtendSelection(int target, bool stopShort) = 0;
    /// Shows a page, selects none, and puts the insertion mark behind it; 0: before all.
    virtual HRESULT SelectOnly(int index, int section) = 0;
    virtual HRESULT SelectSection(int section) { return E_NOTIMPL; }
    /// Behind a page, 0: before all. The new one is shown.
    virtual HRESULT InsertNew(int after) = 0;
    virtual HRESULT DeleteSelection() = 0;
    // Into the gap behind that many pages. S_FALSE when nothing came of it.
    virtual HRESULT MoveSelection(int pagesBefore, int section) { return E_NOTIMPL; }
    /// The copies are selected then.
    virtual HRESULT CopySelection(int pagesBefore, int section) { return E_NOTIMPL; }

    virtual std::vector<ISlideBase *> GetSelectedPages() = 0;
    /// Pages from elsewhere.
    virtual bool CanPaste(const QMimeData *data) { return false; }
    /// As one step; they are selected then.
    virtual HRESULT Paste(const QMimeData *data, int pagesBefore, int section) { return E_NOTIMPL; }

    bool IsSelected(int index);
    int GetSelectedCount() { return int(GetSelected().size()); }
    int GetFirstSelectedIndex();
    int GetLastSelectedIndex();
};

/// Where the sections of a presentation begin and end. Sections count from 1; all answers are 0 without sections.
class KSectionRanges {
public:
    explicit KSectionRanges(IPresentation *presentation);
    int count() const { return int(m_sizes.size()); }
    int size(int section) const { return section > 0 && section <= count() ? m_sizes[section - 1] : 0; }
    int firstSlide(int section) const;
    int sectionOf(int slide) const;

private:
    std::vector<int> m_sizes;
};

class KVynSlideSelectTool : public IVynSelectTool {
public:
    explicit KVynSlideSelectTool(const UilHostBinding &host)
        : m_host(host)
    {
    }

    int GetItemCount() override;
    int GetCurrentIndex() override;
    std::vector<int> GetSelected() override;
    HRESULT AddToSelection(int index, bool alone) override;
    HRESULT ExtendSelection(int target, bool stopShort) override;
    HRESULT SelectOnly(int index, int section) override;
    HRESULT SelectSection(int section) override;
    HRESULT InsertNew(int after) override;
    HRESULT DeleteSelection() override;
    HRESULT MoveSelection(int slidesBefore, int section) override;
    HRESULT CopySelection(int slidesBefore, int section) override;
    std::vector<ISlideBase *> GetSelectedPages() override;
    bool CanPaste(const QMimeData *data) override;
    HRESULT Paste(const QMimeData *data, int slidesBefore, int section) override;

protected:
    const UilHostBinding &m_host;

private:
    SlideContainerSelection *selection() const;
    SlideLayer *slideAt(int index) const;
    void showInSection(int section, bool selected);
    HRESULT deleteSections(int section);
    bool mayDeleteSelected();
};

/// The pane for notes pages shows one at a time.
class KVynNotespageSelectTool : public KVynSlideSelectTool {
public:
    using KVynSlideSelectTool::KVynSlideSelectTool;
    HRESULT ExtendSelection(int, bool) override { return S_FALSE; }
    HRESULT SelectOnly(int, int) override { return S_FALSE; }
    HRESULT SelectSection(int) override { return E_NOTIMPL; }
    HRESULT InsertNew(int) override { return S_FALSE; }
    HRESULT DeleteSelection() override { return S_FALSE; }
};

/// People don't see what they delete in a closed section, so they are asked. Slides count from 1.
bool mayDeleteSlides(IPresentation *presentation, const std::vector<int> &slides, IKSectionsStateInfo *sections, IKVynApplication *application);
/// So many slides stand before a new one while none is selected: it goes to the insertion mark, but behind slides that a
/// closed section hides. Without sections only the mark counts.
int insertPosFromMarker(IPresentation *presentation, SlideContainerSelection *selection, IKSectionsStateInfo *sections);
/// For new slides: the document puts one into the section of the slide before it, where the next section may have been
/// meant. 0: leaves it there. Answers whether it moved; only slides beside that section do.
bool placeInSection(ISlide *slide, int section);
/// The layout that people expect for a slide behind another one: titles are followed by contents, anything else by its
/// like. Null: the first slide of the document.
ISlideBase *chooseNewSlideLayout(IPresentation *presentation, ISlide *before);
/// Adds a slide with the placeholders of its layout; call it within a step. Behind a slide from 1, 0: before all.
/// Null chooses the layout.
HRESULT insertSlide(IPresentation *presentation, int after, ISlide **out, ISlideBase *layout = nullptr);
