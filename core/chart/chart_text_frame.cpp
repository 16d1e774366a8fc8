/*
 * Makes one text of a chart editable and writes what people change back into the chart's markup.
 * follow() takes the element as c:rich, carries its colours to the page's theme, reads it into the
 * text stream and keeps the writer's spelling of the result in m_written. A later change reaches
 * notifyModelChanged(), and write() spells the text again, compares it with m_written and edits
 * the chart where they differ. m_isBusy is set during both, so that reading doesn't write and
 * writing doesn't read. Until follow() has run once, write() does nothing.
 */
#include "core/chart/chart_text_frame.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_painter.h"
#include "core/chart/page_colors.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/layer/layer_types.h"
#include "core/markup/dml.h"
#include "core/maths/math_editor.h"
#include "core/store/transaction.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"

using namespace drawing;
using namespace xml::literals;

namespace chart {

// Fragments use the prefixes a, c and r without declaring them. The x element around them does, or
// they couldn't be parsed on their own.
static constexpr char kBegin[] = "<x xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
                                 "xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\" "
                                 "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\">";

/// Does something on the first element of a piece of markup.
template <class Read> static void readFrom(const QByteArray &fragment, Read &&read)
{
    const QByteArray markup = kBegin + fragment + "</x>";
    xml::Reader xml(markup);
    // Markup that can't be read, or that has no element inside, leaves the callback uncalled.
    if (!xml.readRoot())
        return;
    for (xml::Children child(xml); child.next();)
        return read(xml);
}

namespace {

/// What a click on a run does. Its relationships belong to the chart's part, so it is written as it was read.
struct KeptLink final : zbase::KUnknown<IUnknown> {
    QByteArray markup;
};

struct KeepingReader final : dml::ReadHost {
    void importActions(dml::ReadContext &c, AbstractShape *, zbase::tv_stdptr<IUnknown> &actions) override
    {
        // One run may have several actions, such as for a click and for hovering. They are strung
        // together in one object, so that writing gives back each of them. The cast relies on
        // actions holding nothing but what this reader put there.
        if (!actions)
            actions = zbase::adoptPtr<IUnknown>(new KeptLink);
        static_cast<KeptLink *>(actions.get())->markup += c.xml.fragment();
    }
};

/// Words that come from the data can't be typed over.
class KCTTextStream : public KTextStreamBase {
public:
    HRESULT InsertTextEx(int pos, int replaced, const WCHAR *text, int n, zav::KPropertyBag *bag, int flag) override
    {
        return canWrite() ? KTextStreamBase::InsertTextEx(pos, replaced, text, n, bag, flag) : E_ACCESSDENIED;
    }

protected:
    HRESULT _DeleteText(const TxBeanGCPRange &range, int keepMark, int flag) override
    {
        return canWrite() ? KTextStreamBase::_DeleteText(range, keepMark, flag) : E_ACCESSDENIED;
    }

private:
    bool canWrite() const
    {
        // While follow() is busy the frame lets everything through, as the words of axes and other
        // data texts also come in by this stream. Afterwards those texts refuse typing and
        // deleting.
        const auto *frame = dynamic_cast<const KCTTextFrame *>(m_frame);
        return !frame || frame->canWrite();
    }
};

struct KeepingWriter final : dml::WriteHost {
    void writeActions(dml::WriteContext &c, AbstractShape *, IUnknown *actions) override
    {
        // Text pasted from slides has links of another kind, which lead nowhere from here.
        if (const auto *link = dynamic_cast<const KeptLink *>(actions))
            c.xml.raw(link->markup);
    }
};

}

/// Gives the target what changed from one element to the other, and leaves the rest of it alone.
static void carryOver(const Node *before, const Node *after, Node &target)
{
    // A missing element counts as one without attributes and children: with no before, all of
    // after is carried over.
    static const Node nothing("a:x");
    before = before ? before : &nothing;
    after = after ? after : &nothing;
    // Say before has sz 1800 and b 1, and after has sz 2400. The target gets sz 2400 and loses b,
    // while a u that it alone has stays.
    for (const auto &[name, value] : after->attributes()) {
        if (before->attribute(name.constData()) != value)
            target.setAttribute(name.constData(), value);
    }
    for (const auto &[name, value] : before->attributes()) {
        if (after->attribute(name.constData()).isNull())
            target.removeAttribute(name.constData());
    }
    const auto isFill = [](const Node &node) { return node.name().endsWith("Fill"); };
    for (const auto &child : after->children()) {
        // What the writer spells alike both times was not touched. It is skipped because the
        // target may say more there than the text can hold.
        const Node *old = before->find(child->name().constData());
        if (old && old->toFragment() == child->toFragment())
            continue;
        // Fills are alternatives with different names. Replacing by name would put a new solidFill
        // beside an old noFill, so they take their own way.
        if (isFill(*child))
            setFillIn(target, child->toFragment());
        else
            target.remove(child->name().constData()), target.put(child->clone());
    }
    for (const auto &child : before->children()) {
        if (!after->find(child->name().constData()) && !isFill(*child))
            target.remove(child->name().constData());
    }
}

KCTTextFrame::KCTTextFrame(const PartRef &of)
    : m_of(of)
{
}

KCTTextFrame::~KCTTextFrame() = default;

bool KCTTextFrame::hasOwnWords(const PartRef &part)
{
    // Labels with a point are single ones. Without a point they stand for a whole series, whose
    // words come from the data.
    return part.part == Part::Title || part.part == Part::AxisTitle || part.part == Part::DisplayUnitLabel || part.part == Part::TrendlineLabel
        || (part.part == Part::Labels && part.point >= 0);
}

KTextStreamBase *KCTTextFrame::createTextStream(IKDataLayer *)
{
    KCTTextStream *stream = nullptr;
    zav::createAtom(static_cast<IKDataLayer *>(nullptr), &stream);
    return stream;
}

KCTChartLayer *KCTTextFrame::chart() const
{
    // The cast holds as long as frames are children of charts only. Before the frame has a parent
    // this is null, which follow() and write() check.
    return static_cast<KCTChartLayer *>(getParent());
}

int KCTTextFrame::getLayerType() const
{
    return LayerType::ChartTextFrame;
}

SceneText KCTTextFrame::shown() const
{
    const std::vector<const SceneText *> words = chart() ? chart()->wordsOf(m_of) : std::vector<const SceneText *>();
    // One part can show several texts, such as the words along an axis. The one with exactly this
    // reference wins, otherwise the first stands for all of them, and with none the result is
    // empty.
    const auto exact = std::find_if(words.begin(), words.end(), [this](const SceneText *text) { return text->of == m_of; });
    return words.empty() ? SceneText() : exact == words.end() ? *words.front() : **exact;
}

QByteArray KCTTextFrame::markup(const Node *same) const
{
    const Node &root = chart()->shown(), *element = elementOf(root, m_of);
    // A single label may have no element of its own. Point 3 of series 0 then takes its format
    // from the labels of series 0 as a whole.
    if (!element && m_of.part == Part::Labels)
        element = elementOf(root, { m_of.part, m_of.series });
    // Words of its own come first, then the format for automatic ones. A text for new words gets
    // neither a format nor words here; formatsOfNewWords() tells follow() about its format
    // instead.
    const Node *rich = element && hasOwnWords(m_of) ? element->find("c:tx/c:rich") : nullptr, *text = rich ? rich : element && !isForNewWords() ? element->find("c:txPr") : nullptr;
    std::unique_ptr<Node> properties = text && text->find("a:bodyPr") ? text->find("a:bodyPr")->clone() : std::make_unique<Node>("a:bodyPr");
    // Turned words stand as the chart shows them.
    properties->removeAttribute("vert");
    QByteArray markup = "<c:rich>" + properties->toFragment();
    if (rich) {
        for (const Node *paragraph : rich->all("a:p"))
            markup += paragraph->toFragment();
    } else {
        // Words that the chart chose become its own once somebody types.
        const Node *known = same ? same->find("a:p/a:r/a:t") : nullptr;
        // write() hands over the words it has just compared, so that after a mere change of format
        // the chart needn't be asked what it shows.
        const SceneText words = element && !known ? shown() : SceneText();
        const QString line = known ? known->text() : words.runs.empty() ? QString() : words.runs.front().text;
        Node paragraph("a:p");
        if (const Node *format = text ? text->find("a:p/a:pPr") : nullptr)
            paragraph.put(format->clone());
        followReading(paragraph, line);
        paragraph.make("a:r/a:t")->setText(line);
        markup += paragraph.toFragment();
    }
    return markup + "</c:rich>";
}

QByteArray KCTTextFrame::formatsOfNewWords() const
{
    // Empty for every other part. Without this addition to m_known, a new format for words that
    // don't exist yet would go unnoticed.
    const Node *element = isForNewWords() ? elementOf(chart()->shown(), m_of) : nullptr, *formats = element ? element->find("c:txPr") : nullptr;
    return formats ? formats->toFragment() : QByteArray();
}

/// Whoever types on a dark bar sees the letters as the chart shows them.
static QByteArray lookOf(const SceneText &words, IThemeAgent *theme)
{
    const char *ink = foundColorsOf(words, theme).text;
    if (!ink)
        return words.look;
    constexpr char End[] = "</a:solidFill>";
    // With a solidFill in the look, the new one takes its place from start tag to end tag. Without
    // one, own is -1, and begin and end are both the place behind the first tag, so that nothing
    // is cut and the fill becomes the first child.
    const int own = words.look.indexOf("<a:solidFill"), begin = own < 0 ? words.look.indexOf('>') + 1 : own;
    const int end = own < 0 ? begin : words.look.indexOf(End, own) + int(strlen(End));
    return words.look.left(begin) + "<a:solidFill>" + ink + End + words.look.mid(end);
}

/// Chinese keeps the theme's font, too. Where that names none, the text's language would choose one that the chart doesn't show.
static QByteArray withAsianFont(QByteArray look, IThemeAgent *theme)
{
    const ThemeFontScheme *fonts = theme ? theme->fontScheme() : nullptr;
    // The theme's name for the font is put in, not the font itself. withFonts() turns it into a
    // real name where the page has another theme, so it has to run after this.
    if (fonts && !fonts->minorFont().eastAsianFont().typeface.isEmpty())
        look.replace("</a:defRPr>", "<a:ea typeface=\"+mn-ea\"/></a:defRPr>");
    return look;
}

/// Letters have the colours of the page while people work on them.
static QByteArray carried(const QByteArray &markup, IThemeAgent *from, IThemeAgent *to)
{
    // Equal themes, a missing theme or markup without scheme colours give back the input without
    // parsing it.
    const std::unique_ptr<Node> all = from == to || !from || !to || !markup.contains("schemeClr") ? nullptr : Node::parse(kBegin + markup + "</x>");
    if (!all || all->children().empty())
        return markup;
    carryColors(*all, from->colorInterpreter(), to->colorInterpreter());
    return all->children().front()->toFragment();
}

/// The page's theme has other fonts under the same names.
static QByteArray withFonts(QByteArray look, IThemeAgent *theme)
{
    // The quotes belong to what is searched, so that only whole values match. The font's name is
    // escaped since it lands in an attribute.
    for (const char *name : { "+mn-lt", "+mj-lt", "+mn-ea" })
        look.replace('"' + QByteArray(name) + '"', '"' + fontOf(QLatin1String(name), theme).toHtmlEscaped().toUtf8() + '"');
    return look;
}

bool KCTTextFrame::isInUse() const
{
    // Undo changes the markup and leaves the texts behind. Whoever holds this text would otherwise
    // go on with old words.
    if (chart())
        chart()->catchUp();
    return AbstractTextFrame::isInUse();
}

bool KCTTextFrame::isTypedIn() const
{
    return std::any_of(visuals().begin(), visuals().end(), [](const ViewVisual &view) {
        const auto *visual = dynamic_cast<const AbstractTextframeVisual *>(view.visual);
        return visual && visual->isTextEditState();
    });
}

void KCTTextFrame::follow()
{
    // write() edits the chart while busy. Reading at that moment would replace the very text that
    // is being written.
    if (m_isBusy || !chart())
        return;
    const SceneText words = shown();
    IThemeAgent *const theme = chart()->theme(), *const page = chart()->pageTheme();
    const QByteArray own = carried(withAsianFont(lookOf(words, theme), theme), theme, page), look = theme == page ? own : withFonts(own, theme);
    // An empty look means that the chart doesn't show the text now. The last one stays, so that
    // the letters keep a style; a new one drops the style sheet, which is made again when somebody
    // asks.
    if (!look.isEmpty() && look != m_knownLook) {
        m_knownLook = look;
        m_look.reset();
    }
    const QByteArray text = carried(markup(), theme, page), now = text + formatsOfNewWords();
    // Unchanged markup ends here, so that asking often costs little and the text under somebody's
    // caret isn't replaced.
    if (now == m_known)
        return;
    m_known = now;
    m_isBusy = true;
    // Undo brings back the markup. It would take away what is read within a step that fails, and the chart would get that.
    chart()->lockTransaction();
    setTextInset({});
    setTextAnchorType(TextAnchoringType::Middle);
    if (words.rotation != 0)
        setTextFrameRotation(Angle(int(words.rotation * Angle::PerDegree)));
    else
        resetTextFrameRotation();
    const ChartPictures pictures = chart()->pictures();
    readFrom(text, [this, &pictures](xml::Reader &xml) {
        KeepingReader links;
        dml::ReadContext c { xml, pictures.source.package, pictures.source.part, pictures.source.pictures };
        c.fonts = getFontTable();
        c.host = &links;
        c.hasParagraphDefaults = true;
        dml::readTextBody(c, this);
        if (isMath())
            omath::MathEditor(this).writeOut();
    });
    chart()->unlockTransaction();
    // Taken from the text after reading, not from the file's markup: write() compares two
    // spellings by the same writer, and differences of mere spelling don't count as changes.
    m_written = written();
    m_isBusy = false;
}

QList<zav::KStyleSheet *> KCTTextFrame::getTextStyleSheets()
{
    // Built from m_knownLook on demand and kept until follow() resets it. The list holds a bare
    // pointer to what m_look owns. Lines are centred unless the paragraph says otherwise.
    if (!m_look) {
        m_look = zav::KStyleSheet::create(nullptr);
        readFrom("<a:lstStyle><a:lvl1pPr algn=\"ctr\">" + m_knownLook + "</a:lvl1pPr></a:lstStyle>", [this](xml::Reader &xml) {
            dml::ReadContext c { xml };
            c.fonts = getFontTable();
            dml::readListStyle(c, m_look.get());
        });
    }
    return { m_look.get() };
}

void KCTTextFrame::notifyModelChanging(unsigned hint)
{
    // The chart is painted anew as a whole. Where one of its texts lies, only a new layout of the chart would tell, for each text.
    if (AbstractModel *chart = getParent())
        chart->notifyModelChanging(hint);
}

void KCTTextFrame::notifyModelChanged(unsigned hint)
{
    // That lines lie otherwise says nothing of the text, and undo brings back the markup itself, which texts may follow only later.
    const IKTransactionTool *history = getTransactionTool();
    // TextLayout alone leaves nothing after the mask and isn't written; together with any other
    // bit it is. Being busy stops what follow() reads from going straight back into the chart.
    if (!m_isBusy && hint & ~ChangeHint::TextLayout && !(history && history->isReplaying()))
        write();
    AbstractTextFrame::notifyModelChanged(hint);
}

std::unique_ptr<Node> KCTTextFrame::written()
{
    xml::Writer out;
    KeepingWriter links;
    dml::WriteContext c { out };
    c.fonts = getFontTable();
    c.host = &links;
    out.start("x").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main");
    out.attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships");
    dml::writeTextBody(c, "a:rich", this);
    const std::unique_ptr<Node> all = Node::parse(out.finish());
    // The body is taken out of its wrapper, so that the caller owns it. Output that can't be
    // parsed gives null, and write() then leaves the chart alone.
    return all && all->find("a:rich") ? all->take(all->find("a:rich")) : nullptr;
}

/// The writer names pictures by what they hold, as long as it has no package.
void KCTTextFrame::relatePictures(Node &text)
{
    QHash<QString, QString> ids;
    // Needs a stream, which write() has checked before it calls this.
    const auto *stream = dynamic_cast<const KTextStreamBase *>(textstream());
    for (const TxSpan &span : stream->data().spans) {
        const ZVALUE *value = span.chp ? span.chp->ownValue(Chp::TextColor) : nullptr;
        const auto *fill = value ? reinterpret_cast<const DlFill *>(*value) : nullptr;
        const IKBlipAtom *picture = fill ? fill->inner().blip().blipAtom() : nullptr;
        const zbase::ByteSourcePtr bytes = picture ? const_cast<IKBlipAtom *>(picture)->source() : nullptr;
        if (bytes)
            ids.insert(zbase::tokenOf(bytes), chart()->relate(picture));
    }
    std::vector<Node *> open;
    // Swaps the writer's token in r:embed for the id that the chart gave to the same picture.
    // Values that aren't in the table stay. Without pictures in the letters the tree isn't walked
    // at all.
    for (open.push_back(&text); !ids.isEmpty() && !open.empty();) {
        Node *node = open.back();
        open.pop_back();
        const QString known = ids.value(node->attribute("r:embed"));
        if (!known.isEmpty())
            node->setAttribute("r:embed", known);
        for (const auto &child : node->children())
            open.push_back(child.get());
    }
}

void KCTTextFrame::writeWords(Node &element, const Node &text) const
{
    Node *rich = element.find("c:tx/c:rich");
    if (!rich) {
        // What was said of the automatic words goes for the new ones.
        const std::unique_ptr<Node> format = element.find("c:txPr") ? element.take(element.find("c:txPr")) : nullptr;
        // c:tx may still refer to cells, and such a reference can't stand beside words of its own.
        element.remove("c:tx");
        rich = element.make("c:tx/c:rich");
        // Only the body's properties move over from here. The paragraph's format was read into the
        // text by markup() and comes back with the paragraphs.
        const Node *properties = format ? format->find("a:bodyPr") : nullptr;
        rich->put(properties ? properties->clone() : std::make_unique<Node>("a:bodyPr"));
        rich->make("a:lstStyle");
    }
    // The body takes differences only, but paragraphs are replaced whole, as typing may have split
    // or joined them.
    carryOver(m_written->find("a:bodyPr"), text.find("a:bodyPr"), *rich->make("a:bodyPr"));
    rich->remove("a:p");
    for (const Node *paragraph : text.all("a:p"))
        rich->put(paragraph->clone());
}

void KCTTextFrame::writeFormats(Node &element, const Node &text) const
{
    Node *own = element.make("c:txPr");
    for (const char *part : { "a:bodyPr", "a:lstStyle" })
        own->make(part);
    const std::vector<Node *> runs = isForNewWords() ? std::vector<Node *> { own->make("a:p/a:pPr/a:defRPr") } : runFormats(element);
    // The first run speaks for the whole text, and just its differences go to each place with a
    // format. Runs of 10 and 18 points that become bold keep their two sizes.
    for (Node *run : runs)
        carryOver(m_written->find("a:p/a:r/a:rPr"), text.find("a:p/a:r/a:rPr"), *run);
    carryOver(m_written->find("a:bodyPr"), text.find("a:bodyPr"), *own->make("a:bodyPr"));
    carryOver(m_written->find("a:p/a:pPr"), text.find("a:p/a:pPr"), *own->make("a:p/a:pPr")); // some of these runs may go with it
}

/// One run of the same letters: another look leaves automatic words automatic.
static bool hasSameWords(const Node &before, const Node &now)
{
    const auto words = [](const Node &text) {
        // Anything but one paragraph with one run gives null and so counts as other words. Making
        // one letter of "Sales" bold yields two runs, which the format of automatic words can't
        // express.
        const std::vector<Node *> paragraphs = text.all("a:p"), runs = paragraphs.size() == 1 ? paragraphs.front()->all("a:r") : std::vector<Node *>();
        return runs.size() == 1 ? runs.front()->find("a:t") : nullptr;
    };
    const Node *first = words(before), *second = words(now);
    return first && second && first->text() == second->text();
}

void KCTTextFrame::write()
{
    std::unique_ptr<Node> body = chart() && textstream() && m_written ? written() : nullptr;
    // News come for unchanged texts, too, as after undoing. Files spell the same text in many ways.
    if (!body || body->toFragment() == m_written->toFragment())
        return;
    m_isBusy = true;
    // The copy gets the chart's colours and picture ids. The body keeps the page's colours and the
    // writer's tokens, since it becomes the next m_written and must compare with what the writer
    // says then.
    const std::unique_ptr<Node> text = body->clone();
    IThemeAgent *const theme = chart()->theme(), *const page = chart()->pageTheme();
    if (theme != page && page)
        carryColors(*text, page->colorInterpreter(), theme->colorInterpreter());
    relatePictures(*text);
    bool isAutomatic = false;
    const HRESULT hr = chart()->edit([&](Node &root) {
        Node *element = elementOf(root, m_of, m_of.part != Part::Title && m_of.part != Part::AxisTitle);
        // After a failure m_known and m_written stay as they were, so the text still counts as
        // changed at the next notice.
        if (!element)
            return E_FAIL;
        // A new format alone leaves automatic words to the data and goes into c:txPr, as it does
        // for parts that can't have words of their own.
        isAutomatic = !element->find("c:tx/c:rich") && hasSameWords(*m_written, *text);
        hasOwnWords(m_of) && !isAutomatic ? writeWords(*element, *text) : writeFormats(*element, *text);
        return S_OK;
    });
    if (SUCCEEDED(hr)) {
        // This is what follow() would find now. Without it the next call would take our own change
        // for news and read the text again. It needs the old m_written for automatic words, so it
        // comes before the move.
        m_known = carried(markup(isAutomatic ? m_written.get() : nullptr), theme, page) + formatsOfNewWords();
        m_written = std::move(body);
    }
    m_isBusy = false;
}

}
