#pragma once

namespace drawing {
class IThemeAgent;
}
namespace objtable {
class TableGraphic;
}

/// Old formats draw tables cell by cell. What that would lose is shown as a picture there: a background behind all cells,
/// effects, pictures that are moved or turned within their cell, and letters with outlines or gradients.
bool expAsPicture(objtable::TableGraphic *table, drawing::IThemeAgent *theme);
