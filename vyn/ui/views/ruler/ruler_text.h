#pragma once
#include "core/text/text_ids.h"

#include <functional>
#include <optional>

struct IKView;

/// The paragraph that is being edited, as a ruler shows it. Lengths are twips from the start of the text's lines, places
/// are pixels of the view. Good for the moment only: any edit may change it.
struct RulerText {
    double start = 0, end = 0; ///< of the lines
    double pixelsOfTwip = 0; ///< negative when the text is turned round, or read from right to left
    int left = 0, firstLine = 0;
    bool leftDiffers = false, firstLineDiffers = false; ///< not all selected paragraphs have them
    int defaultTab = 1440;
    struct Tab {
        int position, kind;
        bool operator==(const Tab &other) const { return position == other.position && kind == other.kind; }
    };
    std::vector<Tab> tabs; ///< in ascending order

    double pixels(double twips) const { return start + twips * pixelsOfTwip; }
    double twips(double pixels) const { return (pixels - start) / pixelsOfTwip; }
    double length() const { return (end - start) / pixelsOfTwip; }
    bool operator==(const RulerText &other) const;

    /// Nothing while no text is edited in that view, or its lines run the other way.
    static std::optional<RulerText> edited(IKView *view, bool horizontal);
};

/// More would only be in the way.
constexpr size_t MostRulerTabs = 21;

// Each is one step of the undo history, and changes all paragraphs of the selection.
void setRulerIndents(IKView *view, const RulerText &before, const RulerText &after);
void setRulerTabs(IKView *view, std::vector<RulerText::Tab> tabs, int defaultTab);
