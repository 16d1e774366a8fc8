#include "core/chart/chart_text_frame.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/layer/layer_types.h"
#include "core/markup/dml.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"

using namespace drawing;
using namespace xml::literals;

namespace chart {

static constexpr char kBegin[] = "<x xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
                                 "xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\" "
                                 "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\">";

/// Does something on the first element of a piece of markup.
template <class Read> static void readFrom(const QByteArray &fragment, Read &&read)
{
    const QByteArray markup = kBegin + fragment + "</x>";
    xml::Reader xml(markup);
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
    void readAction(dml::ReadContext &c, AbstractShape *, zbase::tv_stdptr<IUnknown> &actions) override
    {
        if (!actions)
            actions = zbase::adoptPtr<IUnknown>(new KeptLink);
        static_cast<KeptLink *>(actions.get())->markup += c.xml.fragment();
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

KCTTextFrame::KCTTextFrame(const PartRef &of, double rotation)
    : m_of(of)
{
    setTextInset({});
    setTextAnchorType(TextAnchoringType::Middle);
    if (rotation != 0)
        setTextFrameRotation(Angle(int(rotation * Angle::PerDegree)));
}

KCTChartLayer *KCTTextFrame::chart() const
{
    return static_cast<KCTChartLayer *>(getParent());
}

int KCTTextFrame::getLayerType() const
{
    return LayerType::ChartTextFrame;
}

SceneText KCTTextFrame::shown() const
{
    constexpr double EmuPerTwip = 635;
    const AbstractShape *frame = chart() ? chart()->frame() : nullptr;
    const auto scene = frame ? chart()->scene(frame->extents() / EmuPerTwip) : nullptr;
    if (!scene)
        return {};
    const auto found = std::find_if(scene->texts.begin(), scene->texts.end(), [this](const SceneText &text) { return text.of == m_of; });
    return found == scene->texts.end() ? SceneText() : *found;
}

QByteArray KCTTextFrame::markup() const
{
    const Node *element = elementOf(chart()->shown(), m_of), *rich = element ? element->find("c:tx/c:rich") : nullptr;
    QByteArray markup = "<c:rich><a:bodyPr/>";
    if (rich) {
        for (const Node *paragraph : rich->all("a:p"))
            markup += paragraph->toFragment();
    } else {
        // Words that the chart chose become its own once somebody types.
        const SceneText text = element ? shown() : SceneText();
        Node run("a:r");
        run.make("a:t")->setText(text.runs.empty() ? QString() : text.runs.front().text);
        const Node *format = element ? element->find("c:txPr/a:p/a:pPr") : nullptr;
        markup += "<a:p>" + (format ? format->toFragment() : QByteArray()) + run.toFragment() + "</a:p>";
    }
    return markup + "</c:rich>";
}

void KCTTextFrame::follow()
{
    if (m_isBusy || !chart())
        return;
    const QByteArray look = shown().look;
    if (!look.isEmpty() && look != m_knownLook) {
        m_knownLook = look;
        m_look.reset();
    }
    const QByteArray now = markup();
    if (now == m_known)
        return;
    m_known = now;
    m_isBusy = true;
    readFrom(now, [this](xml::Reader &xml) {
        KeepingReader links;
        dml::ReadContext c { xml };
        c.fonts = getFontTable();
        c.host = &links;
        c.hasParagraphDefaults = true;
        dml::readTextBody(c, this);
    });
    const std::unique_ptr<Node> body = written();
    m_written = body ? body->toFragment() : QByteArray();
    m_isBusy = false;
}

QList<zav::KStyleSheet *> KCTTextFrame::getTextStyleSheets()
{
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

void KCTTextFrame::notifyModelChanged(unsigned hint)
{
    if (!m_isBusy && hint & ChangeHint::Text)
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
    return all && all->find("a:rich") ? all->take(all->find("a:rich")) : nullptr;
}

void KCTTextFrame::write()
{
    const std::unique_ptr<Node> body = chart() && textstream() ? written() : nullptr;
    // News come for unchanged texts, too, as after undoing. Files spell the same text in many ways.
    if (!body || body->toFragment() == m_written)
        return;
    m_isBusy = true;
    const HRESULT hr = chart()->edit([&](Node &root) {
        Node *element = elementOf(root, m_of);
        if (!element)
            return E_FAIL;
        Node *rich = element->find("c:tx/c:rich");
        if (!rich) {
            // What was said of the automatic words goes for the new ones.
            const std::unique_ptr<Node> format = element->find("c:txPr") ? element->take(element->find("c:txPr")) : nullptr;
            element->remove("c:tx");
            rich = element->make("c:tx/c:rich");
            const Node *properties = format ? format->find("a:bodyPr") : nullptr;
            rich->put(properties ? properties->clone() : std::make_unique<Node>("a:bodyPr"));
            rich->make("a:lstStyle");
        }
        rich->remove("a:p");
        for (const Node *paragraph : body->all("a:p"))
            rich->put(paragraph->clone());
        return S_OK;
    });
    if (SUCCEEDED(hr)) {
        m_known = markup();
        m_written = body->toFragment();
    }
    m_isBusy = false;
}

}
