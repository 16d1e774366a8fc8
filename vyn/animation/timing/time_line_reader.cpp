/*
 * Turns the timing markup of one page into the tree of nodes that SlideTimeLine plays.
 * readTimeLine() sends a TimingReader down the markup; readNode() and readTime() call each other
 * for nested nodes, and finish() works out lengths from the inside to the outside, so children are
 * complete before their group. Targets become entries of the line's m_objects, which nodes refer
 * to by index, and letters or words are appended to the same list. When the markup has been read,
 * readTimeLine() goes over the objects once more to tie pieces and paragraphs to their shapes. The
 * length functions at the end run the same reader on a line of their own to measure a single
 * effect.
 */
#include "core/base/budget.h"
#include "core/drawing/color.h"
#include "core/base/file_units.h"
#include "core/drawing/angle.h"
#include "core/drawing/theme_agent.h"
#include "core/markup/dml.h"
#include "core/markup/xml_reader.h"
#include "core/store/raw_parts.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_face.h"
#include "vyn/animation/model/motion_path.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/time_line_nodes.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_resize.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

// Reads a time or a count. Endless stands for "indefinite", so callers test the result with
// isinf() or isfinite() before they add it to something.
static double timeOf(const MarkupElement &element, const char *attribute, double missing)
{
    // Given back unbounded: a missing "dur" stays -1, which finish() tells apart from a length of
    // 0.
    if (!element.has(attribute))
        return missing;
    constexpr double Longest = 1e9;
    // Negative times become 0, and huge ones are cut so that sums of them stay finite; only
    // "indefinite" may be endless.
    return element.is(attribute, "indefinite") ? Endless : qBound(0.0, element.number(attribute, missing), Longest);
}

// Serves one page and writes straight into the line. Objects that the line has already, from pages
// read earlier, count as known, so this page doesn't decide again whether they are hidden at
// first. The begin, the moments and the depth belong to the step being read; m_known must grow
// with every object that is added.
class TimingReader {
public:
    using Node = SlideTimeLine::Node;

    /// The slide may be null.
    TimingReader(SlideTimeLine &line, const zav::RawParts &parts, ISlideBase *slide, int pagesAbove = 0)
        : m_line(line)
        , m_parts(parts)
        , m_theme(slide ? slide->getThemeAgent() : nullptr)
        , m_textPieces(textPiecesOf(slide))
        , m_slide(slide)
        , m_pagesAbove(pagesAbove)
        , m_known(line.m_objects.size(), true)
    {
    }

    /// All sequences in the element.
    void readSequences(const MarkupElement &element)
    {
        // A sequence is handed over as a whole and not searched further here. Whether a video
        // fills the screen stands in the element around its media node, which is why that is asked
        // of the parent. Anything else is only a wrapper to look into.
        for (const MarkupElement &child : element.children) {
            if (child.name == "p:cTn" && (child.is("nodeType", "mainSeq") || child.is("nodeType", "interactiveSeq")))
                readSequence(child);
            else if (child.name == "p:cMediaNode")
                readMediaUse(child, element.isOn("fullScrn"));
            else
                readSequences(child);
        }
    }

    // Fills the node from one element; false means that the element is of no known kind, and
    // callers then drop the node. What is special to a kind is mostly read here, what they share
    // in readBehaviour(). The node has to pass through finish() exactly once, since that adds to
    // its length and divides it.
    bool readNode(const MarkupElement &element, Node *node)
    {
        if (element.name == "p:par" || element.name == "p:seq" || element.name == "p:excl") {
            // A group without p:cTn goes on to finish() below and stays as an empty node of no
            // length.
            if (const MarkupElement *time = element.child("p:cTn")) {
                // Reads the children, too. The iteration and the counting number look for their
                // target among these, so they have to come after it.
                readTime(*time, node);
                if (const MarkupElement *iterate = time->child("p:iterate"))
                    readIteration(*iterate, node);
                else if (time->number("presetID") == DynamicNumberEffect && time->is("presetClass", "entr"))
                    addCounting(node);
                // Called here and not at the end of the method, because the end of the group is
                // noted just below and needs its full length.
                finish(node);
                // From now on, nodes that wait for the end of this group find a real time: begun
                // at 500 and 2000 long, it ends at 2500. An endless group keeps ItsOwnEnd.
                const auto moment = m_moments.find(time->value("id"));
                if (moment != m_moments.end() && std::isfinite(node->whole))
                    moment->second.second = moment->second.first + node->whole;
                return true;
            }
        } else if (element.name == "p:set" || element.name == "p:anim") {
            readBehaviour(element, node, Node::Value);
        } else if (element.name == "p:animEffect") {
            // The direction of the filter is kept apart from its shape: the same wipe serves to
            // bring and to take away.
            node->isOut = element.is("transition", "out");
            readFilter(element.value("filter"), node);
            readBehaviour(element, node, Node::Filter);
        } else if (element.name == "p:animMotion") {
            const Budget::Use measured(&m_ways);
            node->path = MeasuredPath(motionPathOf(element.value("path")));
            readBehaviour(element, node, Node::Motion);
        } else if (element.name == "p:animRot") {
            // Angles use the x of the two points. A "by" counts from the beginning angle, so from
            // 30 degrees by 90 ends at 120; it has precedence over "to".
            node->from = { element.number("from") / drawing::Angle::PerDegree, 0 };
            node->to = { element.has("by") ? node->from.x() + element.number("by") / drawing::Angle::PerDegree : element.number("to") / drawing::Angle::PerDegree, 0 };
            readBehaviour(element, node, Node::Rotation);
        } else if (element.name == "p:animClr") {
            readBehaviour(element, node, Node::Color);
        } else if (element.name == "p:animScale") {
            // Without a p:from the growth begins at full size, or at the present size when p:to
            // names the goal. With p:by, the amount is stored in "to" and isChange tells that it
            // is relative.
            node->from = node->to = { 1, 1 };
            node->isChange = element.child("p:by");
            node->isFromPresent = !node->isChange && !element.child("p:from");
            readBehaviour(element, node, Node::Scale);
        } else if (element.name == "p:cmd") {
            // The shape gets the same number as in readMediaUse(), page included, so that a
            // command finds its video or sound. It isn't an animated object, hence no call of
            // readBehaviour().
            node->kind = Node::Command;
            node->command = element.value("cmd");
            node->shape = mediumNumber(findShape(element), m_pagesAbove);
            if (node->command == QLatin1String("onstopaudio"))
                node->sound.kind = KEzuSoundEffect::StopsPrevious;
            if (const MarkupElement *common = element.child("p:cBhvr"); common && common->child("p:cTn"))
                readTime(*common->child("p:cTn"), node);
        } else if (element.name == "p:audio") {
            node->kind = Node::Sound;
            if (const MarkupElement *time = element.find("p:cTn"))
                readTime(*time, node);
            node->sound = keptSound(element, m_parts);
        } else {
            return false;
        }
        finish(node);
        return true;
    }

private:
    // Each readable child of the sequence is a step, which waits for its click or other trigger.
    // Interactive sequences keep the shape that begins them; the main one has 0.
    void readSequence(const MarkupElement &time)
    {
        SlideTimeLine::Sequence sequence;
        const bool isMain = time.is("nodeType", "mainSeq");
        const MarkupElement *conditions = time.child("p:stCondLst");
        bool beginsByItself = false;
        // A bookmark names its video or sound itself, so it is looked for before the plain shape
        // of a click.
        const MarkupElement *bookmark = conditions && !isMain ? conditions->find("p14:bmkTgt") : nullptr;
        sequence.trigger = bookmark ? unsigned(bookmark->number("spid")) : conditions && !isMain ? findShape(*conditions) : 0;
        if (bookmark)
            sequence.bookmark = bookmark->value("bmkName");
        if (const MarkupElement *steps = time.child("p:childTnLst")) {
            for (const MarkupElement &step : steps->children) {
                // Moments are counted from the begin of their step and ids are looked up within
                // it, so nothing of the step before may remain.
                m_beginsWithOther = false;
                m_begin = 0;
                m_moments.clear();
                Node node;
                if (!readNode(step, &node))
                    continue;
                node.delay = 0; // until the click
                node.holds = true;
                // Asked before the step is added: only the first one that could be read decides
                // whether the sequence begins without a click.
                beginsByItself |= sequence.steps.empty() && m_beginsWithOther;
                sequence.steps.push_back(std::move(node));
            }
        }
        // Steps of the main sequence join those that the line has. An interactive sequence whose
        // trigger is 0 is dropped, as no shape could begin it.
        if (isMain)
            m_line.appendSteps(std::move(sequence), beginsByItself);
        else if (sequence.trigger)
            m_line.m_sequences.push_back(std::move(sequence));
    }

    // Gives 0 when no shape is named, which callers take for "none".
    static unsigned findShape(const MarkupElement &element)
    {
        const MarkupElement *shape = element.find("p:spTgt");
        return shape ? unsigned(shape->number("spid")) : 0;
    }

    // Reads what a p:cTn says, and its children along with it. The parts are taken in the order of
    // the markup: the begin conditions have to stand before the child list, because they move
    // m_begin, from which the children count. On return m_begin and m_depth are as they were.
    void readTime(const MarkupElement &time, Node *node)
    {
        const int depth = m_depth++;
        constexpr double Thousand = 1000;
        node->length = timeOf(time, "dur", -1);
        // Counts are in thousandths: 3000 plays three times. "indefinite" stays endless after the
        // division.
        node->repeats = timeOf(time, "repeatCount", Thousand) / Thousand;
        // A total time replaces the count: with a length of 500, a repeatDur of 2000 gives 4.
        // Without a length above 0 there is nothing to divide by, and the count stays.
        if (time.has("repeatDur") && node->length > 0)
            node->repeats = timeOf(time, "repeatDur", node->length) / node->length;
        node->accelerates = qBound(0.0, time.number("accel") / PartsPerWhole, 1.0);
        // Speeding up and slowing down share the length, so together they can't be more than all
        // of it: after 0.7 for the first, 0.5 for the second becomes 0.3.
        node->decelerates = qBound(0.0, time.number("decel") / PartsPerWhole, 1 - node->accelerates);
        node->reverses = time.isOn("autoRev");
        // Never 0, because finish() divides by it. Its sign is kept for playing backwards.
        const double speed = time.number("spd", PartsPerWhole) / PartsPerWhole;
        node->speed = speed != 0 ? speed : 1;
        node->restart = time.is("restart", "never") ? Node::Never : time.is("restart", "whenNotActive") ? Node::WhenNotActive : Node::Always;
        const double parentBegin = m_begin;
        const QString id = time.value("id");
        // Entered before the conditions and children are read, as these may name this very node.
        // Its end isn't known yet.
        m_moments[id] = { parentBegin, ItsOwnEnd };
        // Pairs as they are written: "0,0;0.5,1" gives (0, 0) and (0.5, 1). What isn't a number
        // counts as 0.
        for (const QString &pair : time.value("tmFilter").split(QLatin1Char(';'), Qt::SkipEmptyParts))
            node->pace.emplace_back(pair.section(QLatin1Char(','), 0, 0).toDouble(), pair.section(QLatin1Char(','), 1).toDouble());
        // Set before the conditions are read: one that waits for the end of a node may turn
        // WithParent into AfterParent, but leaves WithNextStep alone.
        if (time.isOn("afterEffect"))
            node->begin = time.is("masterRel", "nextClick") ? Node::WithNextStep : Node::AfterParent;
        node->holds = time.is("fill", "hold") || time.is("fill", "freeze");
        for (const MarkupElement &part : time.children) {
            if (part.name == "p:stCondLst") {
                for (const MarkupElement &condition : part.children) {
                    const double delay = timeOf(condition, "delay", 0);
                    // An endless delay means waiting for a click and isn't a time to add; the node
                    // then keeps the delay it had. Of several finite ones the last counts.
                    node->delay = std::isinf(delay) ? node->delay : delay;
                    // Some programs only say that there is no click to wait for.
                    m_beginsWithOther |= !depth && (condition.is("evt", "onBegin") || (!condition.has("evt") && condition.has("delay") && !std::isinf(delay)));
                    // The moment counts from the begin of the step, the delay from that of the
                    // parent. If the other node ends at 2500, the parent began at 500 and the
                    // condition adds 100, the delay is 100 + 2500 - 500 = 2100.
                    if (const double moment = momentOf(condition); moment >= 0)
                        node->delay += moment - parentBegin;
                    else if (condition.is("evt", "end") && moment == ItsOwnEnd)
                        node->begin = node->begin == Node::WithParent ? Node::AfterParent : node->begin;
                }
                // The final begin, for the children and for nodes that refer to this one by its
                // id.
                m_begin = parentBegin + node->delay;
                m_moments[id] = { m_begin, ItsOwnEnd };
            } else if (part.name == "p:endCondLst") {
                node->endsWithNext |= std::any_of(part.children.begin(), part.children.end(), [](const MarkupElement &condition) {
                    return condition.is("evt", "onNext") || condition.is("evt", "onClick");
                });
                // Gives the time left from the node's own begin: when the other node ends at 3000
                // and this one began at 1000, it stops after 2000. A moment that lies before the
                // begin stops it at once. Of several usable conditions the last counts.
                for (const MarkupElement &condition : part.children) {
                    const double delay = timeOf(condition, "delay", 0), moment = momentOf(condition);
                    if (moment >= 0)
                        node->endsAfter = qMax(0.0, moment + delay - m_begin);
                    else if (!condition.has("evt") && std::isfinite(delay))
                        node->endsAfter = delay;
                }
            } else if (part.name == "p:childTnLst" || part.name == "p:subTnLst") {
                // Every nested readTime() puts m_begin back, so siblings count from the same
                // begin, whatever delays those before them have. Children of unknown kinds are
                // left out.
                for (const MarkupElement &inner : part.children) {
                    Node read;
                    if (readNode(inner, &read))
                        node->children.push_back(std::move(read));
                }
            }
        }
        m_begin = parentBegin;
        --m_depth;
    }

    /// Of the begin or end of another node that the condition names, from the begin of the step; below 0 for other conditions.
    double momentOf(const MarkupElement &condition) const
    {
        // Nodes are entered as they are read, so one that stands later in the step isn't found and
        // gives NoMoment. One that is known but not finished gives ItsOwnEnd for its end.
        const MarkupElement *other = condition.child("p:tn");
        const auto found = other ? m_moments.find(other->value("val")) : m_moments.end();
        if (found == m_moments.end())
            return NoMoment;
        return condition.is("evt", "end") ? found->second.second : condition.is("evt", "begin") ? found->second.first : double(NoMoment);
    }

    /// The text of the target begins letter by letter, or word by word.
    void readIteration(const MarkupElement &iterate, Node *node)
    {
        // The target is that of the first child that has one; the group itself names none.
        const auto child = std::find_if(node->children.begin(), node->children.end(), [](const Node &own) { return own.object >= 0; });
        node->unit = iterate.is("type", "lt") ? KEzuEffect::ByLetter : iterate.is("type", "wd") ? KEzuEffect::ByWord : 0;
        if (!node->unit || child == node->children.end())
            return;
        // When the text can't be taken apart, units is 0 and finish() adds no time for pieces; the
        // effect then has the length of a single pass.
        node->object = child->object;
        node->units = takeApart(node->object, node->unit);
        node->runsBackwards = iterate.isOn("backwards");
        constexpr double Longest = 1e6;
        const MarkupElement *part = iterate.child("p:tmPct"), *absolute = iterate.child("p:tmAbs");
        // A part of the effect's length can't be turned into milliseconds before that length is
        // known. It waits here for the finish() that follows directly; the absolute form needs no
        // such detour.
        m_intervalPart = part ? qBound(0.0, part->number("val") / PartsPerWhole, 10.0) : 0;
        node->interval = absolute ? qBound(0.0, absolute->number("val"), Longest) : 0;
    }

    /// Numbers in the text go from 0 to what they are.
    void addCounting(Node *node)
    {
        // Adds a child that lets the value Number run from 0 to 1 over the length of the group.
        // The text has to be taken apart into pieces; if that fails, the numbers simply stand
        // there.
        const auto child = std::find_if(node->children.begin(), node->children.end(), [](const Node &own) { return own.object >= 0; });
        if (child == node->children.end() || !takeApart(child->object, KEzuEffect::ByLetter))
            return;
        m_line.m_objects[size_t(child->object)].counts = true;
        Node counting;
        counting.kind = Node::Value;
        counting.object = child->object;
        counting.property = Node::Number;
        counting.length = node->length;
        counting.holds = true;
        counting.keys = { { 0, AnimationFormula(0.0), {} }, { 1, AnimationFormula(1.0), {} } };
        // This node is made by hand and doesn't come from readNode(), so its length has to be
        // worked out here before it joins the children.
        finish(&counting);
        node->children.push_back(std::move(counting));
    }

    /// Gives the number of letters or words; 0 when the text stays whole.
    int takeApart(int index, int unit)
    {
        // Appends one object for each piece and remembers them in the object, so effects on the
        // same text share them. Objects are reached by index throughout, since appending may move
        // the list in memory.
        if (!m_textPieces)
            return 0;
        auto &objects = m_line.m_objects;
        if (!objects[size_t(index)].pieces) {
            // A text that was refused once isn't asked for again; each attempt would go through
            // all of it.
            if (!m_asked.insert(index).second)
                return 0;
            // Later effects may count in words; letters know theirs.
            constexpr size_t MostPieces = 500, MostOfAll = 5000; // each gets a picture
            // Both lists are needed even if only one unit is wanted, as every letter notes the
            // word it is in. A text of 600 letters in 90 words is taken apart into its 90 words
            // instead, and these then count as its letters. If that is still too much, it stays
            // whole.
            auto letters = m_textPieces(objects[size_t(index)], KEzuEffect::ByLetter);
            const auto words = m_textPieces(objects[size_t(index)], KEzuEffect::ByWord);
            if (letters.size() > MostPieces)
                letters = words;
            if (letters.empty() || letters.size() > MostPieces || objects.size() + letters.size() > MostOfAll)
                return 0;
            const int first = int(objects.size());
            size_t word = 0;
            for (size_t i = 0; i < letters.size(); ++i) {
                // Goes on to the last word that begins at or before the letter. In "an ox" the
                // words begin at 0 and 3, so the letters at 0, 1, 3 and 4 belong to words 0, 0, 1
                // and 1.
                while (word + 1 < words.size() && words[word + 1].first <= letters[i].first)
                    ++word;
                // A copy, so the piece keeps shape, page and paragraphs. The object's own
                // firstPiece and pieces are set after the loop and so don't get into the copies.
                AnimatedObject piece = objects[size_t(index)];
                piece.whole = index;
                piece.letter = int(i);
                piece.word = int(word);
                std::tie(piece.start, piece.length) = letters[i];
                objects.push_back(piece);
                // Keeps the list as long as that of the objects. Pieces count as known because
                // readTimeLine() gives them the visibility of their whole.
                m_known.push_back(true);
            }
            objects[size_t(index)].firstPiece = first;
            objects[size_t(index)].pieces = int(letters.size());
        }
        // The last piece has the highest numbers: in "an ox" it is letter 3 of word 1, which gives
        // 4 letters or 2 words.
        const AnimatedObject &last = objects[size_t(objects[size_t(index)].firstPiece + objects[size_t(index)].pieces - 1)];
        return (unit == KEzuEffect::ByWord ? last.word : last.letter) + 1;
    }

    // Reads what effects on a property have in common. p:cBhvr has to stand before the values, as
    // it tells the property, and that decides whether a value is a colour, a font or a number.
    void readBehaviour(const MarkupElement &element, Node *node, Node::Kind kind)
    {
        const bool isSet = element.name == "p:set";
        node->isStepwise = element.is("calcmode", "discrete");
        if (element.is("clrSpc", "hsl"))
            node->colorTurn = element.is("dir", "ccw") ? -1 : 1;
        // Short forms of a key list: "from" is the value at 0, "to" and "by" that at 1, the latter
        // added to what there is.
        if (element.has("from") && kind == Node::Value)
            node->keys.push_back({ 0, valueOf(element.value("from")), {} });
        if (element.has("to") && kind == Node::Value)
            node->keys.push_back({ 1, valueOf(element.value("to")), {} });
        if (element.has("by") && kind == Node::Value) {
            node->keys.push_back({ 1, valueOf(element.value("by")), {} });
            node->isChange = true;
        }
        for (const MarkupElement &part : element.children) {
            if (part.name == "p:cBhvr") {
                if (const MarkupElement *time = part.child("p:cTn"))
                    readTime(*time, node);
                if (const MarkupElement *target = part.child("p:tgtEl"))
                    node->object = readObject(*target);
                if (const MarkupElement *names = part.child("p:attrNameLst"))
                    node->property = readProperty(*names);
            } else if (part.name == "p:to") {
                // Colours go into a field of their own and not into the keys. A set has a single
                // key at 0, so its value holds from the start.
                if (kind == Node::Color || isColor(node->property))
                    node->color = readColor(part);
                else if (isSet)
                    node->keys.push_back({ 0, readValue(part), {} });
                if (const MarkupElement *text = node->property == Node::Font ? part.find("p:strVal") : nullptr)
                    node->font = text->value("val");
                else
                    node->to = pairOf(part);
            } else if (part.name == "p:from") {
                node->from = pairOf(part);
            } else if (part.name == "p:by") {
                // Shares the field with p:to; for scaling, isChange tells them apart. A motion
                // without a path becomes a straight line from where the shape lies.
                node->to = pairOf(part);
                if (kind == Node::Motion && node->path.isEmpty()) {
                    QPainterPath line;
                    line.lineTo(node->to);
                    node->path = MeasuredPath(line);
                }
                if (const MarkupElement *shade = part.child("p:hsl"))
                    node->shade = { shade->number("h") / drawing::Angle::Turn, shade->number("s") / PartsPerWhole, shade->number("l") / PartsPerWhole };
            } else if (part.name == "p:tavLst") {
                // Of a list of colours the last is kept, as a node has room for one.
                for (const MarkupElement &key : part.children) {
                    if (isColor(node->property))
                        node->color = readColor(key);
                    Node::Key read { qBound(0.0, key.number("tm") / PartsPerWhole, 1.0), {}, {} };
                    const QString formula = key.value("fmla").trimmed();
                    // A formula that can't be understood leaves the value empty on purpose: the
                    // check after the loop then discards the keys.
                    read.formula = AnimationFormula(std::string_view(formula.toStdString()));
                    if (formula.isEmpty() || !read.formula.isEmpty())
                        read.value = readValue(key);
                    node->keys.push_back(std::move(read));
                }
            }
        }
        // What can't be understood changes nothing: the shape might stay away for good.
        if (node->property != Node::Font && std::any_of(node->keys.begin(), node->keys.end(), [](const Node::Key &key) { return key.value.isEmpty(); }))
            node->keys.clear();
        // A colour that was found makes a colour effect even of p:set and p:anim, whose kind is
        // Value until here.
        node->kind = node->color.isValid() ? Node::Color : kind;
        if (isSet)
            node->isStepwise = true;
        // Relies on the order of Property: font size, family, bold, italic and underline stand
        // side by side. A new property put between them would count as a change of text.
        const bool changesText = node->property >= Node::FontSize && node->property <= Node::Underline;
        if ((node->kind == Node::Color || changesText) && node->object >= 0)
            m_line.m_objects[size_t(node->object)].isRecolored = true;
        // Added to what earlier effects said: once an effect fills or outlines the object, it
        // stays marked for the whole line.
        if (node->object >= 0) {
            m_line.m_objects[size_t(node->object)].isFilled |= node->property == Node::Filled;
            m_line.m_objects[size_t(node->object)].isOutlined |= node->property == Node::Outlined;
        }
        if (isSet && node->property == Node::Shown)
            noteVisibility(*node);
    }

    /// What appears later isn't there at first.
    void noteVisibility(const Node &node)
    {
        // The first set of visibility in the markup decides. If it shows the object, the object
        // must have been hidden before; if it hides it, the object was there. Later ones find it
        // known and change nothing.
        if (node.object < 0 || node.keys.empty() || m_known[size_t(node.object)])
            return;
        m_known[size_t(node.object)] = true;
        m_line.m_objects[size_t(node.object)].isHiddenAtFirst = node.keys.front().value.value({}) > 0;
    }

    /// The last one in the element.
    QColor readColor(const MarkupElement &element) const
    {
        // Looks through wrapper elements down to the drawing elements. An inner element without a
        // valid colour doesn't wipe out one that was found before it.
        QColor found;
        for (const MarkupElement &child : element.children) {
            if (!child.name.startsWith("a:")) {
                const QColor inner = readColor(child);
                found = inner.isValid() ? inner : found;
                continue;
            }
            // The colour code reads from an XML reader, so the element is written out as text
            // again for it.
            xml::Reader reader(child.write());
            if (!reader.readRoot() || !dml::isColor(reader))
                continue;
            dml::ReadContext context { reader };
            const drawing::Color color = dml::readColor(context);
            // Theme colours need the interpreter of the slide; without a slide the colour is
            // converted by itself.
            found = m_theme ? color.toRgb(m_theme->colorInterpreter()) : color.toRgb();
        }
        return found;
    }

    // A missing coordinate counts as the whole, 1, which leaves a scale as it is.
    static QPointF pairOf(const MarkupElement &element)
    {
        return { element.number("x", PartsPerWhole) / PartsPerWhole, element.number("y", PartsPerWhole) / PartsPerWhole };
    }

    // Words become numbers so that visibility, bold and the like run through the same keys as
    // positions: "visible" is 1, "hidden" 0. The case has to match; any other text is taken for a
    // formula.
    static AnimationFormula valueOf(const QString &text)
    {
        static constexpr std::pair<const char *, double> words[] = { { "visible", 1 }, { "hidden", 0 }, { "bold", 1 }, { "italic", 1 }, { "normal", 0 },
            { "true", 1 }, { "false", 0 }, { "solid", 1 }, { "none", 0 } };
        for (const auto &[word, value] : words) {
            if (text == QLatin1String(word))
                return AnimationFormula(value);
        }
        return AnimationFormula(std::string_view(text.toStdString()));
    }

    /// Of the element's val, or of the element itself.
    static AnimationFormula readValue(const MarkupElement &element)
    {
        // An element without any value gives the number 0, not an empty formula, so it doesn't
        // cause the keys to be discarded. The last child decides.
        AnimationFormula found(0.0);
        for (const MarkupElement &child : element.children) {
            if (child.name == "p:strVal" || child.name == "p:fltVal" || child.name == "p:intVal")
                found = valueOf(child.value("val"));
            else if (child.name == "p:boolVal")
                found = AnimationFormula(double(child.isOn("val")));
            else
                found = readValue(child);
        }
        return found;
    }

    // Gives the index of the target in the line's objects, or -1 when there is none. The same
    // target gets the same index each time, so that successive effects work on one object.
    int readObject(const MarkupElement &target)
    {
        AnimatedObject object;
        object.pagesAbove = m_pagesAbove;
        const MarkupElement *shape = target.child("p:spTgt");
        if (!shape)
            return -1;
        object.shape = unsigned(shape->number("spid"));
        if (const MarkupElement *range = shape->find("p:pRg")) {
            object.firstParagraph = int(range->number("st"));
            object.lastParagraph = int(range->number("end"));
        }
        object.isBackground = shape->child("p:bg");
        // Names a point of a diagram and not a shape, so the drawn shape for it is looked up. If
        // there is none the number becomes 0 and the target is given up below.
        if (const MarkupElement *element = shape->find("a:dgm")) {
            const VynShapeTree *tree = m_slide ? m_slide->getShapeTree() : nullptr;
            const drawing::AbstractShape *inner = tree ? shapeOfPoint(tree->find(object.shape), element->value("id")) : nullptr;
            object.shape = inner ? inner->id() : 0;
        }
        if (const MarkupElement *part = shape->find("a:chart")) {
            // With neither a series nor a category, the chart without its series is meant.
            object.chart = { int(part->number("seriesIdx", -1)), int(part->number("categoryIdx", -1)) };
            object.isBackground = !object.chart.isAny();
        }
        if (!object.shape)
            return -1;
        auto &objects = m_line.m_objects;
        // Pieces are passed over: they are copies with the same shape and paragraphs and would
        // otherwise match, too.
        const auto found = std::find_if(objects.begin(), objects.end(), [&](const AnimatedObject &other) {
            return other.whole < 0 && other.isOfShape(object.shape, m_pagesAbove) && other.firstParagraph == object.firstParagraph
                && other.lastParagraph == object.lastParagraph && other.isBackground == object.isBackground && other.chart == object.chart;
        });
        if (found != objects.end())
            return int(found - objects.begin());
        objects.push_back(object);
        // Not known yet, so the next set of visibility may decide how it begins.
        m_known.push_back(false);
        return int(objects.size()) - 1;
    }

    static bool isColor(Node::Property property)
    {
        return property == Node::BodyColor || property == Node::TextColor || property == Node::LineColor || property == Node::AllColors;
    }

    // Different names lead to the same property, such as "ppt_x" and "x". If the list has several
    // known names the last counts; with none the result is OtherProperty.
    static Node::Property readProperty(const MarkupElement &list)
    {
        static constexpr std::pair<const char *, Node::Property> names[] = { { "ppt_x", Node::X }, { "ppt_y", Node::Y },
            { "ppt_w", Node::Width }, { "ppt_h", Node::Height }, { "ppt_r", Node::Angle }, { "r", Node::Angle },
            { "style.rotation", Node::Angle }, { "style.opacity", Node::Opacity }, { "style.visibility", Node::Shown },
            { "fillcolor", Node::BodyColor }, { "fill.color", Node::BodyColor }, { "style.color", Node::TextColor }, { "stroke.color", Node::LineColor },
            { "ppt_c", Node::AllColors },
            { "x", Node::X }, { "y", Node::Y }, { "width", Node::Width }, { "height", Node::Height }, { "rotate", Node::Angle }, { "visibility", Node::Shown },
            { "opacity", Node::Opacity }, { "fill.on", Node::Filled }, { "fill.type", Node::Filled }, { "stroke.on", Node::Outlined }, { "xshear", Node::Shear }, { "style.fontSize", Node::FontSize }, { "style.fontFamily", Node::Font }, { "style.fontWeight", Node::Bold },
            { "style.fontStyle", Node::Italic }, { "style.textDecorationUnderline", Node::Underline } };
        Node::Property found = Node::OtherProperty;
        for (const MarkupElement &child : list.children) {
            for (const auto &name : names) {
                if (child.text == QLatin1String(name.first))
                    found = name.second;
            }
        }
        return found;
    }

    static void readFilter(const QString &text, Node *node)
    {
        using namespace TransitionEffect;
        // Where a filter is told by the side that it comes from, the transition is told by where it goes.
        static constexpr struct {
            const char *name;
            int effect;
            // The shape closes in: shown as the rest of the one that opens.
            bool isInward = false;
        } filters[] = {
            { "wipe(left)", Wipe + 2 }, { "wipe(right)", Wipe }, { "wipe(up)", Wipe + 3 }, { "wipe(down)", Wipe + 1 },
            { "blinds(horizontal)", Blinds }, { "blinds(vertical)", Blinds + 1 },
            { "checkerboard(across)", Checkerboard }, { "checkerboard(down)", Checkerboard + 1 },
            { "box(in)", BoxIn }, { "box(out)", BoxOut },
            { "circle(in)", Circle, true }, { "circle(out)", Circle },
            { "diamond(in)", Diamond, true }, { "diamond(out)", Diamond },
            { "plus(in)", Plus, true }, { "plus(out)", Plus },
            { "dissolve", Dissolve }, { "randombar(horizontal)", RandomBars }, { "randombar(vertical)", RandomBars + 1 },
            { "barn(inHorizontal)", Split + 1 }, { "barn(inVertical)", Split + 3 },
            { "barn(outHorizontal)", Split }, { "barn(outVertical)", Split + 2 },
            { "strips(upLeft)", Strips }, { "strips(upRight)", Strips + 1 }, { "strips(downLeft)", Strips + 2 }, { "strips(downRight)", Strips + 3 },
            { "wedge", Wedge }, { "wheel(1)", Wheel }, { "wheel(2)", Wheel + 1 }, { "wheel(3)", Wheel + 2 }, { "wheel(4)", Wheel + 3 },
            { "wheel(8)", Wheel + 4 },
            { "slide(fromBottom)", Cover + 1 }, { "slide(fromTop)", Cover + 3 }, { "slide(fromLeft)", Cover + 2 }, { "slide(fromRight)", Cover },
        };
        // Several may be given; the first that we know counts. Some programs leave the direction out, or name it otherwise.
        const QString wanted = text.section(QLatin1Char(';'), 0, 0), kind = wanted.section(QLatin1Char('('), 0, 0);
        // Takes the text before the first semicolon and compares it without regard to case. If
        // nothing fits, the name before the bracket is enough: "wheel(5)" or a plain "wheel" gets
        // the first wheel in the table, so the order of the entries matters.
        const auto *found = std::find_if(std::begin(filters), std::end(filters), [&](const auto &filter) { return !wanted.compare(QLatin1String(filter.name), Qt::CaseInsensitive); });
        if (found == std::end(filters) && !kind.isEmpty())
            found = std::find_if(std::begin(filters), std::end(filters), [&](const auto &filter) { return QLatin1String(filter.name).startsWith(kind + QLatin1Char('('), Qt::CaseInsensitive); });
        // An unknown filter keeps the smooth fade that the node has from the start.
        if (found == std::end(filters))
            return;
        node->filter.effect = found->effect;
        node->filter.isRest = found->isInward;
    }

    // Notes how a video or sound is played; when it is played comes from the commands and
    // sequences. Bounds are applied before the number of slides becomes an int. Without a volume
    // it is half as loud as possible.
    void readMediaUse(const MarkupElement &element, bool fillsScreen)
    {
        constexpr double MostSlides = 1000000;
        MediaUse use;
        use.slides = int(qBound(1.0, element.number("numSld", 1), MostSlides));
        use.volume = qBound(0.0, element.number("vol", PartsPerWhole / 2) / PartsPerWhole, 1.0);
        use.isMuted = element.isOn("mute");
        use.fillsScreen = fillsScreen;
        if (const MarkupElement *time = element.child("p:cTn")) {
            use.loops = time->is("repeatCount", "indefinite");
            use.rewinds = time->is("fill", "remove");
        }
        const MarkupElement *target = element.child("p:tgtEl");
        // Without a target the number stays 0.
        if (target)
            use.shape = mediumNumber(findShape(*target), m_pagesAbove);
        use.isHidden = !element.isOn("showWhenStopped", true);
        m_line.m_media.push_back(use);
    }

    // Works out "once" and "whole" and puts the keys in order. Needs the final lengths of the
    // children. With a length of 500, 3 repetitions and a way back, whole is 500 * 2 * 3 = 3000;
    // an end condition after 2000 cuts it to 2000.
    void finish(Node *node)
    {
        if (node->kind == Node::Group && node->length < 0) {
            // A group without a length of its own lasts until its last child is over. Children
            // that begin after it, or with the next click, don't make it longer.
            for (const Node &child : node->children) {
                if (child.begin == Node::WithParent)
                    node->once = qMax(node->once, child.delay + child.whole);
            }
        } else {
            node->once = qMax(0.0, node->length);
        }
        if (node->units) {
            // Four letters with an effect of 500 and an interval of a tenth begin 50 apart, so the
            // whole text takes 500 + 3 * 50 = 650. An endless effect has no part to take and keeps
            // its interval.
            if (m_intervalPart > 0 && std::isfinite(node->once))
                node->interval = m_intervalPart * node->once;
            node->once += (node->units - 1) * node->interval;
        }
        // Backwards takes as long as forwards, hence without the sign. The intervals between
        // pieces shrink along with it.
        node->once /= std::fabs(node->speed);
        // Nothing stays nothing: 0 times endless repetitions wouldn't be a number.
        node->whole = qMin(node->endsAfter, node->once == 0 ? 0 : node->once * (node->reverses ? 2 : 1) * node->repeats);
        // Stable, since two keys at the same time make a jump and have to keep their order.
        if (!node->keys.empty())
            std::stable_sort(node->keys.begin(), node->keys.end(), [](const auto &a, const auto &b) { return a.time < b.time; });
    }

    SlideTimeLine &m_line;
    // Only referred to, so the reader mustn't outlive them.
    const zav::RawParts &m_parts;
    drawing::IThemeAgent *m_theme;
    TextPieces m_textPieces; ///< null when the text can't be seen
    ISlideBase *const m_slide;
    const int m_pagesAbove;
    // Set in readIteration() and used up in the finish() of the same node.
    double m_intervalPart = 0; ///< of the effect that is read
    std::vector<bool> m_known; ///< of each object, whether it is there at first
    std::set<int> m_asked; ///< those whose text was to be taken apart
    bool m_beginsWithOther = false; ///< the present step
    // 0 for the outermost node of a step, whose conditions alone tell whether the step begins by
    // itself.
    int m_depth = 0;
    // Below 0 because moments count from the begin of the step and so can't be negative.
    enum { NoMoment = -1, ItsOwnEnd = -2 };
    double m_begin = 0; ///< of the node that is read, from that of its step
    Budget m_ways { 1000000 }; ///< of all shapes
    std::map<QString, std::pair<double, double>> m_moments; ///< when each node begins and ends, by its id
};

/// Chinese and Japanese words follow each other directly.
static bool isWithoutBlanks(QChar letter)
{
    const QChar::Script script = letter.script();
    return script == QChar::Script_Han || script == QChar::Script_Hiragana || script == QChar::Script_Katakana;
}

// The function keeps the bare pointer, so it may be used only as long as the slide exists. Without
// a shape tree it is null, which takeApart() checks. Positions count through the whole text of the
// shape, not from the paragraph.
TextPieces textPiecesOf(ISlideBase *slide)
{
    if (!slide || !slide->getShapeTree())
        return {};
    return [slide](const AnimatedObject &object, int unit) {
        std::vector<std::pair<int, int>> pieces;
        drawing::AbstractShape *shape = slide->getShapeTree()->find(object.shape);
        const IKOMathTextFace *maths = shape && shape->hasTextFrame() ? shape->textFrame()->mathFace() : nullptr;
        AbstractTextStream *stream = shape && shape->hasTextFrame() ? shape->textFrame()->textstream() : nullptr;
        constexpr int Longest = 100000; // letters: nobody tells pieces of that apart, and each effect asks anew
        if (stream && stream->GetLength() > Longest)
            return pieces;
        int start = 0, number = 0;
        for (const AnimatedParagraph &paragraph : paragraphsOf(shape)) {
            const QString &text = paragraph.text;
            // An object that is only the background has neither whole text nor paragraphs, and so
            // gets no pieces.
            const bool isOwn = object.isWhole() || (number >= object.firstParagraph && number <= object.lastParagraph);
            for (int i = 0; isOwn && i < text.size(); ++i) {
                // Equations come as a whole.
                TxBeanGCPRange equation;
                // The end has to lie behind the present letter, or the loop would stand still or
                // go back. The index is put on the last letter of the equation, as the loop adds
                // one.
                if (maths && maths->mathRangeAt(start + i, &equation) && equation.end() > start + i) {
                    pieces.emplace_back(equation.start, equation.length);
                    i = equation.end() - start - 1;
                    continue;
                }
                // Blanks belong to no piece, so positions of neighbouring pieces may have gaps.
                if (text[i].isSpace())
                    continue;
                const bool isWord = unit == KEzuEffect::ByWord;
                int end = i + 1, word = 0;
                if (isWord && isWithoutBlanks(text[i])) {
                    // The stream gives the end of the word as a position in the whole text. It is
                    // bounded so that the piece has at least one letter and stays in its
                    // paragraph.
                    if (stream && stream->FindSegmentation(start + i, 1, &word, 0) == S_OK)
                        end = qBound(end, word - start, text.size());
                } else {
                    // A word goes on until a blank or a letter of a script without blanks. A
                    // letter takes its combining marks and the second half of a surrogate pair
                    // with it: "e" with a separate accent is one piece of length 2.
                    const auto goesOn = [&](QChar c) { return isWord ? !c.isSpace() && !isWithoutBlanks(c) : c.isMark() || c.isLowSurrogate(); };
                    while (end < text.size() && goesOn(text[end]))
                        ++end;
                }
                pieces.emplace_back(start + i, end - i);
                i = end - 1;
            }
            // One more for the break between paragraphs: after "ab" at 0 the next paragraph begins
            // at 3.
            start += text.size() + 1;
            ++number;
        }
        return pieces;
    };
}

// May be called for several pages on the same line; what follows the reading goes over all objects
// again, also those of earlier calls.
void readTimeLine(SlideTimeLine *line, const MarkupElement &markup, const zav::RawParts &parts, ISlideBase *slide, int pagesAbove)
{
    TimingReader(*line, parts, slide, pagesAbove).readSequences(markup);
    // Letters are hidden with their text.
    auto &objects = line->m_objects;
    // Pieces are copied while their effect is read, which may be before the visibility of the
    // whole is decided, so it is taken over now.
    for (AnimatedObject &object : objects) {
        if (object.whole >= 0)
            object.isHiddenAtFirst = objects[size_t(object.whole)].isHiddenAtFirst;
    }
    // Looks for objects that are a whole shape and lets its paragraphs, background and chart parts
    // move along with them. Letters and words follow the same rule by way of the object they
    // belong to: those of a whole shape get nothing here, those of a paragraph do.
    for (size_t i = 0; i < objects.size(); ++i) {
        if (!objects[i].isWhole() || objects[i].whole >= 0)
            continue;
        for (AnimatedObject &object : objects) {
            const AnimatedObject &target = object.whole >= 0 ? objects[size_t(object.whole)] : object;
            if (object.isOfShape(objects[i].shape, objects[i].pagesAbove) && !target.isWhole())
                object.inside = int(i);
        }
    }
    // Without a known size the slide counts as square.
    const QSizeF size = slide && slide->getPresentation() ? slideSize(slide->getPresentation()) : QSizeF();
    line->m_aspect = size.isEmpty() ? 1 : size.width() / size.height();
}

// Milliseconds from the begin of the effect's delay until its last repetition is over; endless if
// it has no end. The line is thrown away, but the reader gets the real slide, because the number
// of letters or words adds to the length.
double lengthOf(const KEzuEffect &effect, ISlideBase *slide)
{
    SlideTimeLine line(nullptr);
    TimingReader::Node node;
    TimingReader(line, {}, slide).readNode(effect.markup(), &node);
    return node.delay + node.whole;
}

// The length without repetitions, measured on a copy so that the effect itself stays as it is. If
// even one pass has no end, the delay and duration that the effect states are used, so a caller
// can add the result up.
double firstPassOf(const KEzuEffect &effect, ISlideBase *slide)
{
    KEzuEffect once = effect;
    once.setRepeatCount(1);
    const double length = lengthOf(once, slide);
    return std::isfinite(length) ? length : effect.delay() + effect.duration();
}
