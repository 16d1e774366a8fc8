#pragma once
// What lies beneath the shapes of each kind of slide, and what can be hit.
#include "vyn/view/visuals/slide_visual.h"

class NormalSlideVisual : public SlideVisual {
public:
    using SlideVisual::SlideVisual;

    QList<AbstractVisual *> getSubVisuals() const override;
    QList<AbstractVisual *> getHittestSubVisuals() const override;
    void onPaintBegin(VisualPaintEvent *event) override;
    void onPaintEnd(VisualPaintEvent *event) override;

private:
    ISlideBase *layout() const;
    ISlideBase *master() const;
};

class MasterLayoutVisual : public SlideVisual {
public:
    using SlideVisual::SlideVisual;

    QList<AbstractVisual *> getSubVisuals() const override;
    void onPaintBegin(VisualPaintEvent *event) override;
    void onPaintEnd(VisualPaintEvent *event) override;
};

class MasterSlideVisual : public SlideVisual {
public:
    using SlideVisual::SlideVisual;
    QList<AbstractVisual *> getSubVisuals() const override;
};

class NotesPageMasterSlideVisual : public MasterSlideVisual {
public:
    using MasterSlideVisual::MasterSlideVisual;
    QRectF rect() const override;
};

/// The notes in the pane below the slide: nothing but their text, in a page as large as the pane.
class NotepageSlideVisual : public SlideVisual {
public:
    using SlideVisual::SlideVisual;

    bool hasText() const;
    bool isEdit() const;

    QRectF rect() const override { return AbstractVisual::rect(); }
    QList<AbstractVisual *> getSubVisuals() const override;

private:
    AbstractModel *notesText() const;
};

/// A notes page as it is printed.
class NotesPageViewSldVisual : public SlideVisual {
public:
    using SlideVisual::SlideVisual;

    /// Lies right in the pane, not on its slide.
    AbstractVisual *getSupVisual() const override;
    QRectF rect() const override;
    QList<AbstractVisual *> getSubVisuals() const override;
    void onPaintBegin(VisualPaintEvent *event) override;
    void onPaintEnd(VisualPaintEvent *event) override;
};
