#pragma once
class AbstractLayerControl;

namespace drawing {

/// People work in another pane than this control's: Delete wouldn't mean what is selected here, so it shows no handles.
bool isBehind(AbstractLayerControl *control);

}
