#pragma once
#include "vyn/model/slides/slide_base.h"

class KPresentation;
struct IComments; // vyn/model/records/comments.h
struct IDesign; // vyn/model/slides/master_design.h
struct IKTags;
struct INotesPage; // vyn/model/slides/notes_page.h

/// The automation object of a slide, which keeps its own state as long as the slide lives.
struct ISlidePersistentApiObj : IUnknown {
    virtual void onSlideDestroyed() = 0;
};
Z_IID(ISlidePersistentApiObj, "A12F908A-0FC8-486D-B059-E746548E4F30")

/// A normal slide. Has a notes page and comments.
struct ISlide : ISlideBase {
    virtual HRESULT applyLayout(ISlideBase *layout) = 0;
    virtual HRESULT applyLayoutById(int layoutId) = 0;
    virtual bool follows(ISlideBase *other) = 0;
    virtual HRESULT setLayoutType(int type) = 0;
    virtual HRESULT getLayoutType(int *out) = 0;
    virtual INotesPage *getNotesPage() = 0;
    virtual HRESULT queryNotesPage(INotesPage **out) = 0;
    virtual HRESULT setNotesPage(INotesPage *notes) = 0;
    virtual bool isColorSchemeSameAsLayout() = 0;
    /// Sounds that lie on the slide.
    virtual bool hasVisibleSound() = 0;
    virtual bool hasSound() = 0;
    virtual HRESULT collectSounds(std::vector<IKShape *> &out) = 0;
    virtual bool hasExtension() = 0;
    virtual HRESULT queryExtension(IUnknown **out) = 0;
    virtual HRESULT setExtension(IUnknown *extension) = 0;
    virtual HRESULT getComments(IComments **out) = 0;
    // Three numbers that the file formats keep.
    virtual HRESULT setValueA(int value) = 0;
    virtual int getValueA() = 0;
    virtual HRESULT setValueB(int value) = 0;
    virtual int getValueB() = 0;
    virtual HRESULT setValueC(int value) = 0;
    virtual int getValueC() = 0;
    /// Left out of the show.
    virtual bool isHidden() = 0;
    virtual HRESULT setHidden(bool hidden) = 0;
    virtual HRESULT getMasterDesign(IDesign **out) = 0;
    virtual HRESULT setTags(IKTags *tags) = 0;
    virtual HRESULT getTags(IKTags **out, bool create) = 0;
    virtual ISlidePersistentApiObj *getPersistentApiObject() = 0;
    virtual HRESULT setPersistentApiObject(ISlidePersistentApiObj *object) = 0;
};
Z_IID(ISlide, "AA7638DA-64F2-419C-9F01-A7004E0DC50B")

/// Makes a slide with its notes page and puts it into the document; index -1 appends.
HRESULT createSlide(int index, KPresentation *document, ISlide **out);
