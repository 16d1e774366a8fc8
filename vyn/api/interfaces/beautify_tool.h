#pragma once
// How add-ons for designed slides and the program reach each other. Neither owns the other.

namespace drawing {
class AbstractShape;
}
struct IBeautifyDiagramFilter;

struct IVynAiBeautifyTool {
    /// Of the slide in front; null without one.
    virtual IBeautifyDiagramFilter *diagramFilter() = 0;
    /// Puts the prompt of a design into an empty placeholder, or takes it away again. What people wrote stays.
    virtual void applyPresetText(drawing::AbstractShape *shape, bool remove) = 0;
    virtual bool isPresetTextEdited(drawing::AbstractShape *shape) = 0;

protected:
    ~IVynAiBeautifyTool() = default;
};

struct IAiBeautifyTool {
    virtual IVynAiBeautifyTool *getVynBeautifyTool() = 0;

protected:
    ~IAiBeautifyTool() = default;
};
