#pragma once

class AbstractContext;
struct IKShape;
struct ISlideBase;

/// What the models of a presentation ask and tell the object that opened it. Windows and listeners lie above the models;
/// a document that nobody shows has no host.
class IPresentationHost {
public:
    /// The view of the active pane, or of the pane that scripts work in. False when there is no such pane; true and null
    /// when it has no view yet.
    virtual bool activeContext(bool forScripts, AbstractContext **out) = 0;
    /// Derived changes are being made at the end of a transaction.
    virtual bool isDerivingChanges() = 0;
    /// False while the document is being set up: then no change of a model is distributed.
    virtual bool acceptsModelNotices() = 0;
    virtual void deactivateFormControls() = 0;
    /// The window with that selection id is one that people edit slides in.
    virtual bool isEditingWindow(int selectionId) = 0;
    /// The selection id of the window that the user works in; 0 without one.
    virtual int activeSelectionId() = 0;

    virtual void slideChanged(ISlideBase *slide) = 0;
    virtual void themeChanged(ISlideBase *slide) = 0;
    /// A shape was moved or sized.
    virtual void shapeChanged(IKShape *shape) = 0;
    virtual void groupRemoved() = 0;

protected:
    ~IPresentationHost() = default;
};
