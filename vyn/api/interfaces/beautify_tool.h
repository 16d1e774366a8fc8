#pragma once
// How add-ons for designed slides and the program reach each other. Neither owns the other.

class QString;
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

/// Lays slides out anew. entrance and source tell where people asked for it.
struct IBeautifyService {
    virtual void beautifyFullText(const QString &entrance, const QString &source) = 0;
    /// fromList: chosen below the button, not with its face.
    virtual void beautifyOnePage(bool fromList, const QString &source) = 0;

protected:
    ~IBeautifyService() = default;
};

struct IAiBeautifyTool {
    virtual IVynAiBeautifyTool *getVynBeautifyTool() = 0;
    /// Of the add-on; null before it is loaded.
    virtual IBeautifyService *beautifyService() const = 0;
    virtual void setBeautifyService(IBeautifyService *service) = 0;

protected:
    ~IAiBeautifyTool() = default;
};
