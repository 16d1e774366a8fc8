#pragma once
// Which slides a pane shows, and how they are numbered.
#include <vector>

class AbstractContext;
class SlideContainerSelection;
struct IPresentation;
struct ISections;
struct ISlideBase;

/// One for each pane, which owns it. Slides are borrowed and counted from 0.
class KDrawingTool {
public:
    explicit KDrawingTool(IPresentation *presentation)
        : m_presentation(presentation)
    {
    }
    virtual ~KDrawingTool() = default;
    /// Null while the pane has no control.
    void setView(AbstractContext *view) { m_view = view; }

    virtual int slideCount() const = 0;
    virtual ISlideBase *slideAt(int index) const = 0;
    /// The one that the window shows; null without one.
    virtual ISlideBase *shownSlide() const = 0;
    virtual int indexOf(ISlideBase *slide) const = 0;
    /// Makes the slide the only selected one, which the window then shows.
    virtual void show(ISlideBase *slide) const;
    virtual std::vector<int> selectedIndexes() const;
    /// Where new slides go while none is selected.
    enum InsertionPlace {
        BehindSlide = 0, ///< the one that is shown
        UnderHeader = 1, ///< of the current section
        BeforeAll = 2
    };
    InsertionPlace insertionPlace() const;
    virtual int firstSlideNumber() const { return 1; }
    virtual ISections *sections() const { return nullptr; }
    virtual int shownIndex() const;

    IPresentation *presentation() const { return m_presentation; }
    AbstractContext *view() const { return m_view; }

protected:
    /// The lists of the document that the slides are from, the main one first.
    virtual std::vector<int> categories() const = 0;
    SlideContainerSelection *selectionOf(int category) const;

    IPresentation *m_presentation;
    AbstractContext *m_view = nullptr;
};

/// The slides of the presentation.
class KSlideDrawingTool : public KDrawingTool {
public:
    using KDrawingTool::KDrawingTool;

    int slideCount() const override;
    ISlideBase *slideAt(int index) const override;
    ISlideBase *shownSlide() const override;
    int indexOf(ISlideBase *slide) const override;
    int firstSlideNumber() const override;
    /// Null while there are none.
    ISections *sections() const override;

protected:
    std::vector<int> categories() const override;
};
