#pragma once
// The selection as scripts see it, for commands and panes.
#include "core/api/enums.h"
#include "core/app/taskpane/format_types.h"
#include "core/base/com_object.h"
#include "core/base/ptr.h"

#include <QObject>

class KDoubleSpinBoxBase;
class QString;
struct IExtraColors;
struct IKApplication;
struct IKView;
namespace oldapi {
struct ZavColorFormat;
struct ZavFillFormat;
struct ZavFont2;
struct ZavGlowFormat;
struct ZavLineFormat;
struct ZavReflectionFormat;
struct ZavShadowFormat;
struct ZavShapeRange;
struct ZavTextRange2;
struct ZavThreeDFormat;
}

/// Out-parameters come with a reference.
namespace fmt_helper {
/// The shapes selected in the active view; E_FAIL when there are none.
HRESULT GetShapeRange(IKApplication *application, oldapi::ZavShapeRange **out);
HRESULT GetSelShapeRange(IKView *view, oldapi::ZavShapeRange **out);

/// All shapes are of that kind.
bool isShapeType(oldapi::ZavShapeRange *range, int type);
bool isDiagramShape(oldapi::ZavShapeRange *range);
/// A node inside a diagram.
bool isDiagramElement(oldapi::ZavShapeRange *range);
bool isGroupShape(oldapi::ZavShapeRange *range);
bool IsChartShapeRange(oldapi::ZavShapeRange *range);
/// A shape of the present form; those of old files know fewer formats.
bool HasDmlShape(oldapi::ZavShapeRange *range);
/// Place and size are the user's: not of charts' elements and diagram nodes.
bool canChangeTransformRelationalData(oldapi::ZavShapeRange *range);
bool selectSmartArt(IKApplication *application);
bool isActiveDocumentReadOnly(IKApplication *application);

inline bool zavTriStateToBool(oldapi::ZavTriState state) { return state == oldapi::zavTrue; }
inline oldapi::ZavTriState boolToZavTriState(bool on) { return on ? oldapi::zavTrue : oldapi::zavFalse; }
oldapi::ZavTriState checkStateTozavTriState(Qt::CheckState state);

/// Shows a value that was read, or an empty field when reading failed.
void updateDoubleSpinBoxSuffixRelated(KDoubleSpinBoxBase *box, HRESULT read, double value, double minimum, double maximum, const QString &unit);
}

/// The format objects of the selection. The program's own knows tables, charts and backgrounds, too.
struct IAPIFormatGetter : IUnknown {
    using FormatPropertyIndex = int;
    virtual HRESULT getFill(FormatOptionType option, FormatPropertyIndex index, oldapi::ZavFillFormat **out) = 0;
    virtual HRESULT getAllTextFrameFill(oldapi::ZavFillFormat **out) = 0;
    virtual HRESULT getLine(FormatOptionType option, FormatPropertyIndex index, oldapi::ZavLineFormat **out) = 0;
    virtual HRESULT getAllTextFrameLine(oldapi::ZavLineFormat **out) = 0;
    virtual HRESULT getGlow(FormatOptionType option, oldapi::ZavGlowFormat **out) = 0;
    virtual HRESULT getReflection(FormatOptionType option, oldapi::ZavReflectionFormat **out) = 0;
    virtual HRESULT getShadow(FormatOptionType option, oldapi::ZavShadowFormat **out) = 0;
    virtual HRESULT getThreeD(FormatOptionType option, oldapi::ZavThreeDFormat **out) = 0;
    virtual HRESULT getTextFrameThreeD(oldapi::ZavThreeDFormat **out) = 0;
    virtual HRESULT getPresentationExtraColors(IExtraColors **out) { return E_NOTIMPL; }
    virtual HRESULT getApplicationExtraColors(IExtraColors **out) { return E_NOTIMPL; }
    virtual HRESULT GetFont2(oldapi::ZavFont2 **out) = 0;
};
Z_NAMED_IID(IAPIFormatGetter)

class KxFormatGetter : public zbase::KUnknown<IAPIFormatGetter, zbase::KMultiThreadModel> {
public:
    explicit KxFormatGetter(IKApplication *application)
        : m_application(application)
    {
    }
    HRESULT getFill(FormatOptionType option, FormatPropertyIndex index, oldapi::ZavFillFormat **out) override;
    HRESULT getAllTextFrameFill(oldapi::ZavFillFormat **out) override;
    HRESULT getLine(FormatOptionType option, FormatPropertyIndex index, oldapi::ZavLineFormat **out) override;
    HRESULT getAllTextFrameLine(oldapi::ZavLineFormat **out) override;
    HRESULT getGlow(FormatOptionType option, oldapi::ZavGlowFormat **out) override;
    HRESULT getReflection(FormatOptionType option, oldapi::ZavReflectionFormat **out) override;
    HRESULT getShadow(FormatOptionType option, oldapi::ZavShadowFormat **out) override;
    HRESULT getThreeD(FormatOptionType option, oldapi::ZavThreeDFormat **out) override;
    HRESULT getTextFrameThreeD(oldapi::ZavThreeDFormat **out) override;
    HRESULT GetFont2(oldapi::ZavFont2 **out) override;

protected:
    /// The text of the shapes, or of what is selected in one.
    virtual HRESULT _GetTextRange(oldapi::ZavShapeRange *range, oldapi::ZavTextRange2 **out);
    virtual HRESULT _GetFont2(oldapi::ZavFont2 **out, bool shapeLevel);
    IKApplication *m_application;

private:
    template <class Format>
    HRESULT formatOf(FormatOptionType option, Format **out, HRESULT (oldapi::ZavShapeRange::*ofShapes)(Format **),
        HRESULT (oldapi::ZavFont2::*ofText)(Format **));
};

namespace drawing {
class Color;
}
/// Between a colour and the object that scripts change.
HRESULT GetColorByApi(oldapi::ZavColorFormat *format, drawing::Color *out);
HRESULT SetColorToApi(oldapi::ZavColorFormat *format, const drawing::Color &color);
