#pragma once
#include "core/drawing/geometry_2d.h"
#include "core/drawing/text_face.h"

#include <vector>

class QTransform;
class VynIndividualShape;
struct ISlideBase;

namespace drawing {
class AbstractShape;
}

/// A place that has a form, or is there for pictures, is filled: what doesn't fit into it is cut off.
bool isFilled(const VynIndividualShape *place);
/// It lies in such a place. A form that people gave the picture itself doesn't count.
bool fillsPlace(const VynIndividualShape *content);
/// Elsewhere than where the design wants it. Other programs write down the design's own place as well.
bool isPlacedByHand(const VynIndividualShape *shape);

/// Another size of slides comes: texts whose own place only repeats the design's go on following that. source: the slide that it was
/// copied from, or itself.
void followDesignedPlaces(ISlideBase *slide, ISlideBase *source);

/// On the page, in EMU. Empty without words.
QRectF placeOfWords(drawing::AbstractShape *shape);
/// Something that people put above it lies on its words, they meet others, or they begin above the page.
bool areWordsHidden(drawing::AbstractShape *shape);

/// Titles and other words that lie where the design wants them. Another design or size of slides may bring them where
/// something lies that people placed on the slide.
class WordPlaces {
public:
    /// Remembers where they are.
    explicit WordPlaces(ISlideBase *slide);
    /// The same for its copy, on which all went this way.
    WordPlaces of(ISlideBase *copy, const QTransform &way) const;
    /// After the change, in its step: when some would cover something now, be covered, or leave the box or photo on which they
    /// lay, all go back.
    void keepFree() const;
    /// The same where they follow their own design: only for those that something hides now, or that lay on a box or photo,
    /// where white letters would get lost.
    void keepOnGround() const;
    /// After another size of slides, whose words follow the design: what lay below them does so again, as far as the page
    /// reaches. It moves together.
    void keepBelow() const;

private:
    /// Texts that a lower place would shrink to tiny letters get as much room as they had.
    void keepReadable() const;
    using Shapes = std::vector<drawing::AbstractShape *>;
    /// What lies on, or below, these words.
    Shapes touching(VynIndividualShape *words) const;

    /// How much of them each placed shape covers, or lies behind.
    std::vector<double> grounds(VynIndividualShape *words) const;

    struct Words {
        VynIndividualShape *shape;
        drawing::Transform2D place;
        bool isByHand;
        int alignment;
        drawing::TextAnchoringType anchor;
        Shapes touched, below;
        std::vector<double> grounds;
        QRectF words; ///< where they are, if something lies on the slide
    };
    bool isCovered(const Words &words) const;
    bool isHidden(const Words &words) const; ///< by something above them that didn't touch them
    bool isOffGround(const Words &words) const;
    void goBack() const;
    void keepInside(const Words &words) const;

    ISlideBase *m_slide;
    Shapes m_placed; ///< by people
    std::vector<Words> m_before;
};
