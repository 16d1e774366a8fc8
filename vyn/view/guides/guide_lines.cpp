/*
 * Keeps the guides of a presentation and pulls dragged shapes to them. Positions are fractions of
 * the slide's width or height, so they are scaled by the slide size before they are compared with
 * points. Methods hand out indices into the list, which shift when a guide is removed, while ids
 * stay with their guide. For a drag, BeginSnap collects the targets, SnapRect or SnapPoint may
 * then be asked repeatedly, and EndSnap drops them; guides changed in between are not noticed
 * until the next BeginSnap.
 */
#include "vyn/view/guides/guide_lines.h"

#include "vyn/model/document/presentation_operations.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/panes/pane_lookups.h"

#include <algorithm>
#include <cmath>
#include <set>

KVynGuideLines *KVynGuideLines::of(IPresentation *presentation)
{
    // The object is made on the first call and stored in slot 0, where later calls find it. The
    // local reference ends on return, so the plain pointer lives only as long as the presentation
    // holds its own reference.
    zbase::tv_stdptr<IUnknown> kept;
    presentation->getGuideLines(0, kept.put());
    if (!kept) {
        kept.attach(static_cast<IZavGuideLines *>(zbase::KComObject<KVynGuideLines>::create(presentation)));
        presentation->setGuideLines(0, kept.get());
    }
    // Goes back through IZavGuideLines, the same interface through which the object was stored.
    return static_cast<KVynGuideLines *>(static_cast<IZavGuideLines *>(kept.get()));
}

static bool lieTogether(const KGuideLine &a, const KGuideLine &b)
{
    // A fraction of the slide, not a length: 0.5 and 0.5004 lie together, 0.5 and 0.501 do not.
    constexpr double Near = 0.0005;
    return a.vertical == b.vertical && std::fabs(a.position - b.position) < Near;
}

void KVynGuideLines::SetGuides(std::vector<KGuideLine> guides)
{
    m_guides = std::move(guides);
    // The counter must pass all given ids before new ones are dealt out, or a new id could match a
    // later guide. The first guide with an id keeps it: from a counter of 0, the ids 3, 3, 0
    // become 3, 4, 5.
    for (const KGuideLine &guide : m_guides)
        m_idCounter = std::max(m_idCounter, guide.id);
    for (size_t i = 0; i < m_guides.size(); ++i) {
        if (m_guides[i].id <= 0 || GetGuideById(m_guides[i].id) != int(i))
            m_guides[i].id = ++m_idCounter;
    }
}

bool KVynGuideLines::areUsual() const
{
    // Only position and colour are compared with a default guide; ids and locks play no part.
    const auto isUsual = [](const KGuideLine &guide) {
        const KGuideLine usual;
        return guide.position == usual.position && guide.color == usual.color;
    };
    return m_guides.size() == 2 && m_guides[0].vertical != m_guides[1].vertical && std::all_of(m_guides.begin(), m_guides.end(), isUsual);
}

int KVynGuideLines::GetGuideById(int id) const
{
    const auto found = std::find_if(m_guides.begin(), m_guides.end(), [=](const KGuideLine &guide) { return guide.id == id; });
    return found == m_guides.end() ? -1 : int(found - m_guides.begin());
}

int KVynGuideLines::AddGuide(const KGuideLine &guide)
{
    // A guide that would lie on another is not added; the caller gets the index of the existing
    // one, whose colour and lock stay as they are.
    const auto same = std::find_if(
        m_guides.begin(), m_guides.end(), [&](const KGuideLine &other) { return lieTogether(guide, other); });
    if (same != m_guides.end())
        return int(same - m_guides.begin());
    m_guides.push_back(guide);
    m_guides.back().id = ++m_idCounter;
    return int(m_guides.size()) - 1;
}

int KVynGuideLines::CopyGuide(int index)
{
    // The copy lies exactly on its original, which AddGuide would refuse, so IsCovered is true for
    // both until one is moved. The index is not checked.
    m_guides.push_back(KGuideLine(m_guides[size_t(index)]));
    m_guides.back().locked = false;
    m_guides.back().id = ++m_idCounter;
    return int(m_guides.size()) - 1;
}

bool KVynGuideLines::IsCovered(int index) const
{
    const KGuideLine &guide = m_guides[size_t(index)];
    // Comparing addresses keeps the guide from being found to cover itself.
    return std::any_of(m_guides.begin(), m_guides.end(),
        [&](const KGuideLine &other) { return &other != &guide && lieTogether(guide, other); });
}

int KVynGuideLines::AddNewGuide(bool vertical)
{
    constexpr double HalfCentimetre = 283.5;
    const QSizeF slide = getSlideSizeF(m_presentation);
    const double length = vertical ? slide.width() : slide.height();
    KGuideLine guide;
    guide.vertical = vertical;
    // The new guide takes its colour from the current one. It starts at that guide's position if
    // both run the same way, otherwise at the point given to SetCurrentGuide.
    if (const int current = GetCurrentGuide(); current >= 0) {
        const KGuideLine &model = m_guides[size_t(current)];
        guide.color = model.color;
        guide.position =
            model.vertical == vertical ? model.position : (vertical ? m_currentPoint.x() : m_currentPoint.y()) / length;
    }
    // Finds the first free place in steps from the start. With a length of 2835 a step is 0.1 of
    // the slide, so with guides at 0.5 and 0.6 and a start at 0.5, steps 0 and 1 are taken and the
    // new guide goes to 0.7.
    std::set<int> taken;
    for (const KGuideLine &other : m_guides) {
        const double steps = (other.position - guide.position) * length / HalfCentimetre;
        if (other.vertical == vertical && std::fabs(steps - std::round(steps)) < 0.01)
            taken.insert(int(std::round(steps)));
    }
    int step = 0;
    while (taken.count(step))
        ++step;
    guide.position += step * HalfCentimetre / length;
    // A place beyond the slide gives -1 and adds nothing; the search does not turn back to the
    // other side.
    return guide.position >= 0 && guide.position <= 1 ? AddGuide(guide) : -1;
}

void KVynGuideLines::RemoveGuide(int index)
{
    m_guides.erase(m_guides.begin() + index);
    // Indices behind the removed guide move down by one, so the current guide is forgotten
    // whichever one went.
    m_current = -1;
}

int KVynGuideLines::findGuideAt(const QPointF &point, double tolerance) const
{
    const QSizeF slide = getSlideSizeF(m_presentation);
    const auto near = [&](const KGuideLine &guide) {
        return std::fabs(guide.at(slide) - (guide.vertical ? point.x() : point.y())) < tolerance;
    };
    // The first guide within the tolerance wins, even if a later one is closer.
    const auto found = std::find_if(m_guides.begin(), m_guides.end(), near);
    return found == m_guides.end() ? -1 : int(found - m_guides.begin());
}

void KVynGuideLines::SetCurrentGuide(int index, const QPointF &point)
{
    m_current = index;
    m_currentPoint = point;
}

// ------------------------------------------------------------------------------------------------------------ snapping

HRESULT KVynGuideLines::SetSnapTolerance(int twips)
{
    m_tolerance = twips;
    return S_OK;
}

HRESULT KVynGuideLines::BeginSnap(IKView *, const QRect *)
{
    // Targets of an earlier drag go first. If guides are hidden the lists stay empty, so the
    // slide's edges do not catch either.
    EndSnap(0);
    if (!ViewOptions::get().showGuides)
        return S_OK;
    const QSizeF slide = getSlideSizeF(m_presentation);
    for (int i = 0; i < int(m_guides.size()); ++i) {
        const KGuideLine &guide = m_guides[size_t(i)];
        (guide.vertical ? m_across : m_down).push_back({ guide.at(slide), i });
    }
    // Last, so that a guide wins at the same distance.
    m_across.insert(m_across.end(), { { 0, SlideEdge }, { slide.width(), SlideEdge } });
    m_down.insert(m_down.end(), { { 0, SlideEdge }, { slide.height(), SlideEdge } });
    return S_OK;
}

HRESULT KVynGuideLines::EndSnap(int)
{
    m_across.clear();
    m_down.clear();
    return S_OK;
}

/// Both ends and the middle of what is dragged may catch.
uint32_t KVynGuideLines::snapAxis(const std::vector<GuideSnapTarget> &targets, double begin, double length, int *delta) const
{
    // The extra half lets a whole-number distance equal to the tolerance still catch. Later best
    // holds the signed shift: with a tolerance of 60, a span from 100 to 300 and a target at 290,
    // the end is 10 too far and best becomes -10.
    double best = m_tolerance + 0.5;
    uint32_t guide = None;
    for (const GuideSnapTarget &target : targets) {
        for (const double line : { begin, begin + length / 2, begin + length }) {
            // A tie does not replace what was found before, which is why the order of the targets
            // matters.
            if (std::fabs(target.at - line) >= std::fabs(best))
                continue;
            best = target.at - line;
            guide = uint32_t(target.guide);
        }
    }
    *delta = guide == uint32_t(None) ? 0 : int(std::lround(best));
    return guide;
}

uint32_t KVynGuideLines::SnapRect(const QRect &rect, POINT *delta)
{
    const uint32_t across = snapAxis(m_across, rect.x(), rect.width(), &delta->x);
    // The low 16 bits tell what caught across, the high 16 bits what caught down: guide 2 across
    // and guide 1 down give 65538.
    return snapAxis(m_down, rect.y(), rect.height(), &delta->y) << 16 | across;
}

uint32_t KVynGuideLines::SnapPoint(const POINT &point, POINT *delta)
{
    // Without width and height the three lines of each axis fall together, so the point itself is
    // what catches.
    return SnapRect({ point.x, point.y, 0, 0 }, delta);
}
