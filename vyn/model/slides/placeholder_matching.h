#pragma once
class Placeholder;
class VynIndividualShape;
struct ISlideBase;

/// Masters answer by the kind of placeholder alone; a layout may have several of a kind, which its indexes tell apart.
enum class PlaceholderSearch { Loose, Strict };

/// The first placeholder directly on the slide that answers to `wanted`; null when there is none.
VynIndividualShape *findMatchingPlaceholder(ISlideBase *slide, const Placeholder &wanted, PlaceholderSearch mode);
