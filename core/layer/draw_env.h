#pragma once
// What kind of output a paint is for. The default is normal painting on the screen.
#include <QTransform>

#include <functional>

struct IKView;

namespace drawing {
class IThemeAgent;
}

/// Told which header or footer field is being painted.
struct IKFieldPaintHandler {
    enum Field { Header = 1, Footer = 2, SlideNumber = 3, Date = 4 };
    virtual void beginField(int field) = 0;
    virtual void endField(int field) = 0;

protected:
    ~IKFieldPaintHandler() = default;
};

class AbstractVisual;

/// What of a visual is painted.
enum class PaintShare { Whole, OnlyWithin, Nothing };

/// Shapes may be painted in two pictures, so that their lines can change alone.
enum class PaintLines { WithShape, Not, Only };

struct KDrawingEnvParam {
    IKView *view = nullptr;
    bool background = true; ///< of the slide
    IKFieldPaintHandler *fieldHandler = nullptr;
    bool tellFields = false; ///< uses the handler
    bool noHeaderFooter = false; ///< leaves out date, number and footer
    bool rubber = false; ///< shapes draw how they look while dragged
    bool noWebExtensionFrame = false;
    drawing::IThemeAgent *themeOverride = nullptr;
    bool output = false; ///< for a file or printer: nothing that only helps editing
    /// For pictures of single objects; null paints everything.
    std::function<PaintShare(const AbstractVisual *)> share;
    PaintLines lines = PaintLines::WithShape;
    /// For pictures of parts of a chart; -1 and -1 for what belongs to no series. Null paints everything.
    std::function<bool(int series, int point)> chartShare;
    std::function<void()> callback; ///< between shapes, so that long output can be cancelled
};
