#pragma once
#include "core/base/types.h"

struct IKApplication;
struct IKShapeRange;
class VynShapeTree;

/// Which of the clipboard's formats to paste, by the numbers of scripts; 0 takes the best one.
using PasteDataType = int;

/// Shapes on the clipboard. Whoever reads and writes its formats registers here.
class ShapeClipboard {
public:
    virtual ~ShapeClipboard() = default;
    virtual HRESULT copy(IKApplication *application, IKShapeRange *shapes) = 0;
    /// On top of the page, inside the caller's undo step. The range gets the new shapes.
    virtual HRESULT paste(IKApplication *application, VynShapeTree *page, PasteDataType type, IKShapeRange *added) = 0;

    static void set(ShapeClipboard *clipboard);
};

// E_NOTIMPL while nobody is registered.
HRESULT copyToClipboard(IKApplication *application, IKShapeRange *shapes);
HRESULT pasteFromClipboard(IKApplication *application, VynShapeTree *page, PasteDataType type, IKShapeRange *added);
