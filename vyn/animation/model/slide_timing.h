#pragma once
#include "core/base/types.h"
#include "core/store/raw_parts.h"
#include "vyn/animation/model/animation_effect.h"

#include <QHash>

#include <memory>
#include <set>

struct ISlideBase;
struct KEzuSoundEffect;

/// Effects that play one after the other: with each click on the slide, or on one shape.
struct KEzuSequence {
    unsigned trigger = 0; ///< id of the shape; 0 for the slide's own sequence
    std::vector<KEzuEffect> effects {};
    MarkupElement markup {}; ///< without its effects

    friend bool operator==(const KEzuSequence &a, const KEzuSequence &b)
    {
        return a.trigger == b.trigger && a.effects == b.effects && a.markup == b.markup;
    }
};

/// The animations of a slide, layout or master. It is a value: change it, then store it within an undo step.
///
///     KEzuOperation timing(slide);
///     timing.find(id)->setDelay(500);
///     timing.store();
class KEzuOperation {
public:
    explicit KEzuOperation(ISlideBase *slide);
    ~KEzuOperation();

    /// The slide's own is always there and comes first. Effects may be moved, removed and copied freely.
    std::vector<KEzuSequence> sequences;

    /// Null when the effect is gone.
    const KEzuEffect *find(int id) const;
    KEzuEffect *find(int id) { return const_cast<KEzuEffect *>(std::as_const(*this).find(id)); }
    /// Of an effect, a behaviour, a sequence or a medium, by the id of its time node. Null when it is gone.
    const MarkupElement *findNode(int id) const;
    MarkupElement *findNode(int id);
    /// Ids of the videos and sounds that lie on the slide.
    std::vector<int> media() const;
    /// Where it stands; -1 and -1 when it is gone.
    struct EffectPos {
        int sequence = -1, index = -1;
    };
    EffectPos placeOf(int id) const;
    /// The sequence that a click on the shape plays, made if it is missing. 0: the slide's own.
    KEzuSequence &getOrCreateTriggerSequence(unsigned trigger);
    /// Puts the effect behind those that a click on the shape plays, and takes along what was made together with it; 0: a click on
    /// the slide. The first one there waits for the click. What has that trigger already stays where it is.
    void setTriggerShape(int id, unsigned trigger);
    /// Gives it an id of its own. index: -1 for the end.
    KEzuEffect &insert(KEzuEffect effect, int sequence = 0, int index = -1);
    /// With the ids that it had, which must be free. former: what it comes behind; when that isn't in the sequence, it comes first.
    KEzuEffect &putBack(KEzuEffect effect, KEzuSequence *sequence, int former);
    void remove(int id);
    /// All that it does. What clicks on it played comes with a click on the slide, unless it comes otherwise, too.
    void RemoveShapeAnimations(unsigned shape);

    /// How the text of the effects of one group is taken apart: the element of the build list. Null when nothing says so.
    const MarkupElement *build(const KEzuEffect &effect) const;
    MarkupElement *build(const KEzuEffect &effect);
    /// The same, made if it is missing.
    MarkupElement &ensureBuild(KEzuEffect &effect);
    /// A number that no other effects of the shape have.
    int freeGroup(unsigned shape) const;

    /// How a video or sound on the slide is played: a "p:cMediaNode". Null when nothing says so.
    MarkupElement *medium(unsigned shape);
    /// The same, made if it is missing.
    MarkupElement &ensureMedium(unsigned shape, bool isVideo);
    /// Lets the copy of a video or sound play as the original does.
    void copyMedium(const KEzuOperation &from, unsigned shape, unsigned copy);
    /// They don't fill the screen, wherever the markup says so.
    void keepInPlace(const std::set<unsigned> &films);

    /// Not 0: the slide has taken over what its layout and master animate, and gets nothing from there.
    int rootValue() const;
    void setRootValue(int value);

    KEzuSoundEffect soundOf(const KEzuEffect &effect) const;
    void setSound(KEzuEffect &effect, const KEzuSoundEffect &sound);

    /// What it would be in a file. Without a name when nothing is animated.
    MarkupElement markup() const;
    /// What the markup refers to, by relationship.
    const zav::RawParts &parts() const { return m_parts; }
    /// Within the caller's step. A slide whose animations didn't change isn't touched.
    HRESULT store();

    /// Null for a timing that belongs to no slide.
    ISlideBase *slide() const { return m_slide; }

private:
    friend std::shared_ptr<const KEzuOperation> timingOf(ISlideBase *slide);
    friend std::shared_ptr<const MarkupElement> timingMarkup(ISlideBase *slide);
    friend bool countsCharacters(ISlideBase *slide);
    class Stored;
    struct Read { };
    KEzuOperation(ISlideBase *slide, Read);
    void readMarkup(const MarkupElement *markup);
    void readSequence(MarkupElement element);
    void addEffects(MarkupElement element, std::vector<KEzuEffect> &effects);
    std::set<int> ids() const;
    /// So that all can be found again. former: what is stored, with all its numbers.
    void numberNodes(const KEzuOperation *former);
    bool isKept(const KEzuOperation *former, size_t sequence, size_t index) const;
    /// Another one each time.
    int newId() { return ++m_lastId; }
    void writeTemplates(MarkupElement *build) const;
    void measureLetters(const KEzuOperation &former);
    std::set<QString> namedParts() const;

    bool isEmpty() const;

    ISlideBase *m_slide = nullptr;
    mutable QHash<int, EffectPos> m_places; ///< where effects were when somebody asked; to be checked
    mutable EffectPos m_lastFound; ///< who asks for a node mostly asks again, or for the next
    int m_lastId = 0; ///< all are below it, or it
    struct Letters {
        QString text {};
        double length = -1; ///< ms until the next effect may begin
    };
    QHash<int, Letters> m_letters; ///< of effects by letters, by their ids: what is stored is written without its slide
    MarkupElement m_rest; ///< without the sequences
    zav::RawParts m_parts;
};

/// What holds the timing, another object after each change. Null when there is none.
zbase::ByteSourcePtr timingBytes(ISlideBase *slide);
/// The timing as the slide's file says it, read once. Null when there is none. Who only asks whether there is one takes
/// the bytes: markup of many effects is long.
std::shared_ptr<const MarkupElement> timingMarkup(ISlideBase *slide);
/// The file names parts of texts by their characters; whoever changes a text has to store the timing then.
bool countsCharacters(ISlideBase *slide);
/// To read only; quick when somebody asks again and again.
std::shared_ptr<const KEzuOperation> timingOf(ISlideBase *slide);
/// How long the effect takes with its delay and all repetitions; Endless when it doesn't end.
/// The slide tells how many letters there are; it may be null.
double lengthOf(const KEzuEffect &effect, ISlideBase *slide);
/// When an effect that never ends gives way to the next: after its delay, all letters and the way back, once.
double firstPassOf(const KEzuEffect &effect, ISlideBase *slide);
/// What a "p:audio" plays beside an effect; kind None when its file isn't there.
KEzuSoundEffect keptSound(const MarkupElement &audio, const zav::RawParts &parts);
