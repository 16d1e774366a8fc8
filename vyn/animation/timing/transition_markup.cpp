/*
 * Rewrites the timing of slide transitions directly in their XML text, so that everything else in
 * it survives unread. withOtherTimes goes through the transition elements one by one, strips the
 * old timing attributes, puts those from timesOf in their place and copies the rest byte for byte.
 * It gives null instead of half a result when an element has no end.
 */
#include "vyn/animation/timing/transition_markup.h"

#include "vyn/animation/timing/slide_transition.h"

#include <QRegularExpression>

namespace {

const char Presentation2010[] = "http://schemas.microsoft.com/office/powerpoint/2010/main";

/// Behind the ">" of the tag that begins there; -1 when it has no end.
int endOfTag(const QByteArray &markup, int from)
{
    // The quote that is open, or 0; a ">" inside an attribute value doesn't end the tag.
    char quote = 0;
    for (int i = from; i < markup.size(); ++i) {
        const char c = markup[i];
        if (quote)
            quote = c == quote ? 0 : quote;
        else if (c == '"' || c == '\'')
            quote = c;
        else if (c == '>')
            return i + 1;
    }
    return -1;
}

}

QByteArray timesOf(const KEzuSlideTransition &transition, bool tellsLength, const QByteArray &declaration)
{
    static const char *const speeds[] = { "slow", "med", "fast" };
    // Speeds outside 1 to 3 are pulled to the nearest: 0 gives slow, 7 gives fast. The leading
    // space lets the result follow the element name directly.
    QByteArray out = QByteArray(" spd=\"") + speeds[qBound(1, transition.speed, 3) - 1] + '"';
    if (tellsLength)
        out += declaration + " p14:dur=\"" + QByteArray::number(transition.length()) + '"';
    if (!transition.advanceOnClick)
        out += " advClick=\"0\"";
    // 0 is written, as it means to advance at once; negative means no advance by time.
    if (transition.advanceTime >= 0)
        out += " advTm=\"" + QByteArray::number(transition.advanceTime) + '"';
    return out;
}

QByteArray withOtherTimes(const QByteArray &markup, const KEzuSlideTransition &transition, const QByteArray &sound)
{
    const bool hasForms = markup.contains("Choice");
    // A single form has no place for the exact length beside a fallback for older readers.
    if (transition.tellsLength() && !hasForms)
        return {};
    static const QRegularExpression begin(QStringLiteral("<((?:[\\w.-]+:)?)transition(?=[\\s/>])"));
    static const QRegularExpression times(
        QStringLiteral("\\s(?:spd|advClick|advTm|(?:[\\w.-]+:)dur|xmlns:dur)\\s*=\\s*(?:\"[^\"]*\"|'[^']*')"));
    static const QRegularExpression oldSound(
        QStringLiteral("<((?:[\\w.-]+:)?)sndAc[\\s>].*?(?:</\\1sndAc\\s*>|\\z)"), QRegularExpression::DotMatchesEverythingOption);
    const int fallback = markup.indexOf("Fallback");
    // One byte is one character here, so that places stay what they are.
    const QString text = QString::fromLatin1(markup);
    QByteArray out;
    int done = 0;
    for (auto found = begin.match(text); found.hasMatch(); found = begin.match(text, done)) {
        const QByteArray prefix = found.captured(1).toLatin1();
        const int from = found.capturedStart(), end = endOfTag(markup, from);
        if (end < 0)
            return {};
        const bool isEmpty = markup[end - 2] == '/';
        const int attributes = found.capturedEnd();
        const int close = isEmpty ? end : markup.indexOf("</" + prefix + "transition", end);
        if (close < 0)
            return {};
        // Just the forms before the fallback get the exact length; the fallback has to do with the
        // speed.
        const bool isNewForm = hasForms && (fallback < 0 || from < fallback);
        // Old times must go, since an attribute that appears twice makes the XML malformed. The
        // cut drops the 2 characters that close an empty element, or the 1 of an opening tag.
        QString kept = QString::fromLatin1(markup.mid(attributes, end - attributes - (isEmpty ? 2 : 1))).remove(times);
        QByteArray inner = markup.mid(end, close - end);
        // Null and empty differ here: an empty sound removes the old one and puts nothing in its
        // place.
        if (!sound.isNull()) {
            inner = QString::fromLatin1(inner).remove(oldSound).toLatin1();
            // What extends the transition comes last.
            const int extensions = inner.indexOf("<" + prefix + "extLst");
            inner.insert(extensions < 0 ? inner.size() : extensions, sound);
        }
        // Some readers look for the usual prefix, which may be declared anywhere above.
        const QByteArray declaration = kept.contains(QLatin1String("xmlns:p14")) ? QByteArray() : QByteArray(" xmlns:p14=\"") + Presentation2010 + '"';
        out += markup.mid(done, attributes - done) + timesOf(transition, isNewForm && transition.tellsLength(), declaration) + kept.toLatin1() + '>' + inner;
        // The tag was written as an opening one above, even if it was empty before, so that a
        // sound fits in.
        if (isEmpty)
            out += "</" + prefix + "transition>";
        done = close;
        if (!isEmpty) {
            out += markup.mid(done, endOfTag(markup, done) - done);
            done = endOfTag(markup, done);
        }
    }
    // Still 0 when no transition was found, which gives null.
    return done ? out + markup.mid(done) : QByteArray();
}
