#pragma once
#include "core/base/types.h"

#include <vector>

struct IKApplication;
struct IPresentation;
struct ISlideBase;

/// Slides, layouts and masters on the clipboard. Whoever reads and writes its formats registers here.
class SlideClipboard {
public:
    virtual ~SlideClipboard() = default;
    /// All of one kind, in the order of the document.
    virtual HRESULT copy(IKApplication *application, const std::vector<ISlideBase *> &pages) = 0;
    /// Behind that many slides, inside the caller's undo step.
    virtual HRESULT paste(IKApplication *application, IPresentation *presentation, int position) = 0;

    /// Null while nobody is registered.
    static SlideClipboard *get();
    static void set(SlideClipboard *clipboard);
};
