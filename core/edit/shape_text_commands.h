#pragma once
#include "core/layer/command_ids.h"
#include "core/text/text_commands.h"

namespace oldapi {
struct ZavShapeRange;
}

namespace drawing {

class ShapeTreeControl;

/// The text commands while shapes are selected and no text is edited: they format all text of the shapes.
class KDgTxCmds_ShapeTree : public KDgTxCmds {
public:

    virtual bool isSingleSmartart();
    /// The frame of the only selected shape; null when there is none.
    virtual AbstractTextFrame *getAbstractTextFrame();
    /// What is selected as scripts see it, with a reference.
    virtual HRESULT GetShapeRange(oldapi::ZavShapeRange **out);

protected:
    /// Shapes are painted as a whole.
    bool takes(ULONG id) const override { return id != CmdFormatPainter; }
    ShapeTreeControl *drawingControl() const;
};

}
