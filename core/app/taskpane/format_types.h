#pragma once
// What the formatting pane, its pages and the program that adds to them agree on.
#include "core/app/command/command.h"
#include "core/base/unknown.h"
#include "core/layer/command.h"

#include <QFlags>

class KxFormatProperty;
class KxFormattingTp;

/// Pages.
enum FormatOptionType : int {
    FormatOptionNone = 0,
    FormatOptionShape = 1,
    FormatOptionText = 2,
    FormatOptionBackground = 4,
    FormatOptionChartText = 16,
    FormatOptionChart = 32,
};

/// Tabs of a page.
enum FormatPropertyType : int {
    FormatPropertyFillLine = 1,
    FormatPropertyEffects = 2,
    FormatPropertySize = 4,
    FormatPropertyPicture = 8,
    FormatPropertyTextBox = 16,
    FormatPropertyBackground = 32,
    FormatPropertyChart = 256,
};

/// What is selected. Several kinds may be together.
enum FormatType : int {
    FormatNothing = 0,
    FormatShape = 1,
    FormatPicture = 2,
    FormatGroup = 8,
    FormatLine = 32,
    FormatChart = 64,
    FormatNoText = 512,
    FormatBackground = 0x10000,
    FormatTable = 0x20000,
};
Q_DECLARE_FLAGS(FormatTypes, FormatType)
Q_DECLARE_OPERATORS_FOR_FLAGS(FormatTypes)

/// Groups of a tab: one bit each.
namespace GroupContentType {
enum : uint64_t {
    Fill = 0x1,
    Line = 0x2,
    Shadow = 0x4,
    Reflection = 0x8,
    Glow = 0x10,
    SoftEdges = 0x20,
    Format3D = 0x40,
    Rotation3D = 0x80,
    TextBox = 0x100,
    AltText = 0x200,
    PictureCorrections = 0x400,
    Crop = 0x800,
    TextTransform = 0x2000,
    Size = 0x8000,
    Position = 0x10000,
    PictureTransparency = uint64_t(1) << 32,
};
}

/// Names of what a group shows and edits.
namespace FormatContent {
inline constexpr GUID Fill = guidFromText("13C69307-A668-4166-A1E1-251858E106F3");
inline constexpr GUID Shadow = guidFromText("6695468A-D543-4BC8-9C9E-D4871C955194");
inline constexpr GUID Reflection = guidFromText("E1A95481-70B5-4BCA-9BF4-900436269F8B");
inline constexpr GUID Size = guidFromText("E6422F15-BE1C-4B27-ACBE-EF823DCE782F");
inline constexpr GUID Position = guidFromText("5ABCE1C9-47EE-45D1-828C-2DE82D52118E");
inline constexpr GUID PictureTransparency = guidFromText("D13E4E67-99D8-49CD-8E26-021A3850B4E4");
inline constexpr GUID ChartErrorBars = guidFromText("9172FF79-1240-4D6D-B1B5-2B36A6949F64");
inline constexpr GUID Line = guidFromName("FormatContent::Line");
inline constexpr GUID Glow = guidFromName("FormatContent::Glow");
inline constexpr GUID SoftEdges = guidFromName("FormatContent::SoftEdges");
inline constexpr GUID Format3D = guidFromName("FormatContent::Format3D");
inline constexpr GUID Rotation3D = guidFromName("FormatContent::Rotation3D");
inline constexpr GUID TextBox = guidFromName("FormatContent::TextBox");
inline constexpr GUID AltText = guidFromName("FormatContent::AltText");
inline constexpr GUID PictureCorrections = guidFromName("FormatContent::PictureCorrections");
inline constexpr GUID Crop = guidFromName("FormatContent::Crop");
}

/// Fills the tabs of the pane with groups: by itself with all that suit the tab.
struct IFormatFactory {
    virtual ~IFormatFactory() = default;
    virtual void addGroups(KxFormattingTp *pane, KxFormatProperty *property);
};
