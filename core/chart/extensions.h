#pragma once
// Where files keep what older programs don't know: in extensions of an element, each under an id.
#include "core/chart/markup_node.h"

namespace chart {

struct ExtensionId {
    const char *uri, *prefix, *space;
};
constexpr char kSpace2012[] = "http://schemas.microsoft.com/office/drawing/2012/chart";
/// Hidden series and categories, and cells that labels take their words from.
constexpr ExtensionId kDataExtension { "{02D57815-91ED-43cb-92C2-25804820EDAC}", "c15", kSpace2012 };
constexpr ExtensionId kLabelExtension { "{CE6537A1-D6FC-4f65-9D91-7224C49458BB}", "c15", kSpace2012 };
/// The colour of bars below zero.
constexpr ExtensionId kInvertExtension { "{6F2FDCE9-48DA-4B69-8628-5D25D57E5C99}", "c14", "http://schemas.microsoft.com/office/drawing/2007/8/2/chart" };

/// Which buttons the chart of a pivot table shows.
constexpr ExtensionId kPivotExtension { "{781A3756-C4B2-4CAC-9D66-4F8BD8637D16}", "c14", kInvertExtension.space };

/// Gridlines that were switched off, with the look that they come back with.
constexpr ExtensionId kGridExtension { "{7B0A7C52-5C1F-4E0B-9D0E-2B6E6D1C8A31}", "c", "http://schemas.openxmlformats.org/drawingml/2006/chart" };

/// What the present kind of chart has no place for, and an earlier one had: sizes of bubbles in their series, axes in the plot.
constexpr ExtensionId kFormerExtension { "{A1C6F0B2-7D43-4E59-9B1F-2F8E5D07C964}", "c", kGridExtension.space };

/// On labels whose colour this program found, so that others show it too: what was said there before.
constexpr ExtensionId kFoundColorExtension { "{3E5D9C14-8A27-4B6F-A1D3-60F7C2B94E58}", "c", kGridExtension.space };

/// The look of an element that shows the ground of its page: others see through it.
constexpr char kGroundUri[] = "{4C880F72-0FD2-4D8B-808F-3FF51D75A02B}",
               kGroundFill[] = "<a:noFill/><a:extLst><a:ext uri=\"{4C880F72-0FD2-4D8B-808F-3FF51D75A02B}\"/></a:extLst>";

/// Instead of a fill.
void showGround(Node &element, const QByteArray & = {});

/// Null when there is none and `make` doesn't ask for one.
Node *extensionOf(const Node &owner, const ExtensionId &id, bool make = false);
/// Takes an element out of it, and the extension when it is empty then.
void removeFromExtension(Node &owner, const ExtensionId &id, const char *name);

}
