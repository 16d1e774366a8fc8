/*
 * Sorts effects into classes, finds the classes a shape can take, and looks for numbers in its
 * text. An effect's number becomes a class bit and a shape becomes a mask of such bits;
 * CanApplyEffect() lets an effect through when the two overlap. Whether a shape may be animated at
 * all is a separate question, answered by walking down through groups. For numbers that count up,
 * the text of a shape or of the selected runs goes through ScanNumbers(), which relies on
 * endOfNumber() for the limits of each.
 */
#include "vyn/model/animation/effect_types.h"

#include "core/drawing/control_object.h"
#include "core/drawing/group_shape.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/shape_type.h"
#include "vyn/model/shapes/individual_shape.h"

#include <algorithm>

using namespace drawing;

// --- Effects

static constexpr int kTextEffects[]
    = { 27, 35, 37, 38, 51, 55, 56, 57, 58, 63, 65, 66, 67, 69, 77, 79, 82, 151, DynamicNumberEffect };
// Like the other lists, this has to stay in ascending order, because it is searched by halves. A
// number out of place could be missed and would then pass for General.
static constexpr int kFillAndLineColors[] = { 54, 60 };
static constexpr int kColorEmphasis[] = { 64, 68, 70, 71, 72, 73, 74, 76, 78, 81 };
static constexpr int kMotionEmphasis[] = { 25, 30, 31, 33, 44, 61, 80 };
static constexpr int kFirstMediaCommand = 83, kLastMediaCommand = 85, kLastEffect = 153;
static constexpr int kFirstOwnPath = 65520, kLastOwnPath = 65524; // drawn by the user

unsigned GetAnimationTypeByEffect(int effect)
{
    const auto isIn = [effect](auto &&list) { return std::binary_search(std::begin(list), std::end(list), effect); };
    // Paths drawn by the user, from 65520 on, end here too and have no class; CanApplyEffect() has
    // to let them through before it asks.
    if (effect < 0 || effect > kLastEffect)
        return 0;
    // Comes before the lists, since 83 to 85 are in none of them and would end up as General.
    if (effect >= kFirstMediaCommand && effect <= kLastMediaCommand)
        return EffectClass::Video | EffectClass::Sound;
    return isIn(kTextEffects)     ? EffectClass::Text
        : isIn(kFillAndLineColors) ? EffectClass::FillAndLineColor
        : isIn(kColorEmphasis)     ? EffectClass::ColorEmphasis
        : isIn(kMotionEmphasis)    ? EffectClass::MotionEmphasis
                                   : EffectClass::General;
}

bool CanApplyEffect(int effect, unsigned allowedClasses)
{
    // These pass whatever the mask is, even 0.
    if (effect >= kFirstOwnPath && effect <= kLastOwnPath)
        return true;
    const bool isMediaCommand = effect >= kFirstMediaCommand && effect <= kLastMediaCommand;
    // One common bit is enough. Effect 54 has class 0x2 and suits a mask of 0x1E; effect 27 has
    // class 0x1 and doesn't.
    return !isMediaCommand && (GetAnimationTypeByEffect(effect) & allowedClasses);
}

// --- Shapes

/// The classes that suit a shape of this kind.
static unsigned suitableClasses(const AbstractShape *shape)
{
    using namespace EffectClass;
    // 0xFF without 0x1, 0x20, 0x40 and 0x80 leaves 0x1E: both colour classes, motion and general.
    constexpr unsigned withoutText = All & ~(Text | Video | Sound | Unused);
    const AbstractTextFrame *text = shape->textFrame();
    // Comes first, so that WordArt and tables don't get the text effects that their text would
    // earn them further down.
    if (shape->isGroupShape() || shape->isOleControlShape() || shape->hasTable() || (text && text->fromWordArt()))
        return MotionEmphasis | General;
    if (shape->isOleObjectShape())
        return MotionEmphasis | General | Unused;
    if (shape->isPicture()) {
        if (!shape->hasMedia())
            return shape->isWebExtensionOsrHostShape() ? FillAndLineColor | General : withoutText;
        switch (shape->mediaType()) {
        case MediaNone:
            return All;
        case MediaVideoFile:
        case MediaQuickTime:
            return General | Video;
        default:
            return FillAndLineColor | MotionEmphasis | General | Sound;
        }
    }
    if (shape->IsCommentShape() || shape->isBackground() || shape->isInk())
        return 0;
    // A placeholder takes text effects even while it is empty; another shape needs text for them.
    return text && (text->hasText() || shape->isPlaceholder()) ? All : withoutText;
}

static bool isAnimatedByItself(int shapeType)
{
    return shapeType == oldapi::zavOleControlObject || shapeType == oldapi::zavHostControl;
}

unsigned GetShapeAnimationType(IKShape *shape)
{
    const AbstractShape *drawn = shape ? shape->coreShape() : nullptr;
    const int type = drawn ? shapeTypeOf(drawn) : 0;
    if (!drawn || isAnimatedByItself(type) || type == oldapi::zavWebExtension || drawn->isChartElement())
        return 0;
    if (type == oldapi::zavChart)
        return EffectClass::MotionEmphasis | EffectClass::General;
    // Media bits are taken off again: a video's 0x30 becomes 0x10, and a sound's 0x5A becomes
    // 0x1A.
    return suitableClasses(drawn) & ~(EffectClass::Video | EffectClass::Sound | EffectClass::Unused);
}

// The shape must not be null; AllowAddAnimation() checks that for the outermost one. A control
// whose type can't be read isn't refused for being a control.
static bool canBeAnimated(const AbstractShape *shape)
{
    int type = 0;
    if (shape->isInk() || (shape->isWebExtensionHostShape() && !shape->isWebExtensionOsrHostShape())
        || (shape->control() && SUCCEEDED(shape->control()->GetType(&type)) && isAnimatedByItself(type)))
        return false;
    const auto *group = dynamic_cast<const GroupShape *>(shape);
    // One unsuitable child at any depth rules out the whole group. An empty group passes, and for
    // other shapes the loop doesn't run.
    for (int i = 0; group && i < group->childCount(); ++i) {
        if (!canBeAnimated(group->childAt(i)))
            return false;
    }
    return true;
}

bool AllowAddAnimation(IKShape *shape)
{
    return shape && shape->coreShape() && canBeAnimated(shape->coreShape());
}

// --- Numbers that count up

/// The end of the number at the position; the position itself without one.
static int endOfNumber(const QString &text, int from)
{
    const auto digits = [&text](int at) {
        while (at < text.size() && text.at(at).isDigit())
            ++at;
        return at;
    };
    const auto isSeparator = [&text](int at, char c) { return at < text.size() && text.at(at) == QLatin1Char(c); };
    constexpr int Group = 3;
    int end = digits(from);
    // Commas count only after one to three digits and before exactly three. "1,234.5" is one
    // number of seven characters, "1,2345" ends after the 1, and "1234,567" ends before its comma.
    if (end > from && end - from <= Group) {
        while (isSeparator(end, ',') && digits(end + 1) == end + 1 + Group)
            end += 1 + Group;
    }
    // A point belongs to the number only when a digit follows, so the full stop in "12." stays
    // outside.
    return end > from && isSeparator(end, '.') ? std::max(end, digits(end + 1) > end + 1 ? digits(end + 1) : end) : end;
}

std::vector<TextNumber> ScanNumbers(const QString &text)
{
    std::vector<TextNumber> found;
    constexpr int Longest = 20;
    if (text.size() < 2)
        return found;
    for (int at = 0; at < text.size();) {
        const int end = endOfNumber(text, at);
        // The length includes separators. A number that is too long is dropped whole, not cut.
        if (end > at && end - at <= Longest) {
            // "1,234.5" splits into "1,234" before the point, which gives 4 digits, groups and 1
            // decimal. Without a point the difference is -1, which is raised to 0.
            const QString own = text.mid(at, end - at), whole = own.section(QLatin1Char('.'), 0, 0);
            found.push_back({ at, end - at, whole.size() - whole.count(QLatin1Char(',')), whole.contains(QLatin1Char(',')), qMax(0, own.size() - whole.size() - 1) });
        }
        // The character at the end is never a digit, so stepping over it loses no number; where
        // none was found, this moves on by one.
        at = end + 1;
    }
    return found;
}

bool HasDynamicDigits(const QString &text)
{
    return !ScanNumbers(text).empty();
}

bool ValidDynamicNumberType(IKShape *shape, const TxBeanGCPRange *selection)
{
    AbstractShape *drawn = shape ? shape->coreShape() : nullptr;
    const VynIndividualShape *placeholder = asPlaceholder(drawn);
    const PlaceholderType type = placeholder ? placeholder->placeholderType() : PlaceholderObject;
    if (!drawn || type == PlaceholderDate || type == PlaceholderSlideNumber)
        return false;
    const AbstractTextFrame *frame = drawn->textFrame();
    AbstractTextStream *stream = frame ? frame->textstream() : nullptr;
    if (!stream)
        return false;
    if (!selection)
        return HasDynamicDigits(stream->text());
    TxBeanGCPRange first, last;
    // Widens the selection to whole runs. With runs 0 to 4 and 4 to 10, a selection from 2 to 6
    // reads characters 0 to 10, so a number partly outside the selection still counts.
    stream->GetCurTextFont(stream->LocateSpanGCP(selection->start), nullptr, &first);
    // The end is exclusive, so the last selected character is one before it. For an empty
    // selection that would fall before the start, hence the maximum.
    stream->GetCurTextFont(stream->LocateSpanGCP(std::max(selection->start, selection->end() - 1)), nullptr, &last);
    return HasDynamicDigits(stream->text(first.start, last.end() - first.start));
}
