/*
 * Lists the hyperlinks of a page for automation clients. The list is built once, in init(), by
 * walking the page's shapes with eachActions() and keeping the click actions that lead somewhere;
 * later changes to the page do not alter it. Item() then only reads from that list.
 */
#include "vyn/automation/slides/hyperlinks.h"

#include "core/drawing/shape.h"
#include "core/text/text_format.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/slides/slide_lookup.h"

using zbase::tv_stdptr;

/// The jumps, links and custom shows among the actions.
static bool leadsSomewhere(int action)
{
    // Actions 1 to 7 and 10 pass; 0, 8 and 9 do not.
    constexpr int FirstJump = 1, OpenLink = 7, CustomShow = 10;
    return (action >= FirstJump && action <= OpenLink) || action == CustomShow;
}

HRESULT createHyperlinks(IKCoreObject *parent, const PageRef &page, vynoldapi::Hyperlinks **out)
{
    if (!out || !page.get())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVHyperlinks>::create();
    object->init(parent, page.get());
    *out = object;
    return S_OK;
}

void KVHyperlinks::init(IKCoreObject *parent, ISlideBase *page)
{
    _Create(parent->GetApplication(), parent);
    // Only the first setting, the click, is asked. A shape that acts on mouse over alone is
    // visited but adds no link.
    const auto append = [this](vynoldapi::ActionSettings *actions) {
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<vynoldapi::Hyperlink> link;
        int32_t action = 0;
        if (SUCCEEDED(actions->Item(1, click.put())) && SUCCEEDED(click->get_Action(&action)) && leadsSomewhere(action)
            && SUCCEEDED(click->get_Hyperlink(link.put())))
            m_links.push_back(link);
    };
    for (drawing::AbstractShape *shape : collectSlideShapes(page, [](drawing::AbstractShape *) { return true; }))
        eachActions(parent, shape, append);
}

void eachActions(
    IKCoreObject *parent, AbstractModel *model, const std::function<void(vynoldapi::ActionSettings *)> &visit)
{
    tv_stdptr<vynoldapi::ActionSettings> actions;
    auto *shape = dynamic_cast<drawing::AbstractShape *>(model);
    using Event = IKActionSettingsImpl;
    // Most have none, and objects for all of them would take seconds.
    if (shape && (ShapeAction(shape, Event::MouseClick).record() || ShapeAction(shape, Event::MouseOver).record()) && SUCCEEDED(createActionSettings(parent, shape, actions.put())))
        visit(actions.get());
    auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(model);
    tv_stdptr<IKTxReadIterator> text;
    if (frame && frame->textstream() && SUCCEEDED(frame->textstream()->CreateReadIterator(text.put()))) {
        TxBeanGCPRange piece;
        // Walks the text piece by piece, each step starting where the last piece ended: after a
        // piece covering 0 to 5 it moves to 5. An empty piece must stop the loop, or it would stay
        // at the same position forever.
        for (HRESULT hr = text->MoveTo(0); SUCCEEDED(hr); hr = text->MoveTo(piece.end())) {
            tv_stdptr<IUnknown> leads;
            tv_stdptr<IKTextRange> range;
            if (FAILED(text->GetInteraction(&piece, leads.put())) || piece.length <= 0)
                break;
            if (leads && SUCCEEDED(_TxCreateTextRange(frame->textstream(), piece, range.put()))
                && SUCCEEDED(createActionSettings(parent, TextTarget(range.get()), actions.put())))
                visit(actions.get());
        }
    }
    // Groups and text frames below this model are reached through this recursion, so a shape's own
    // actions are visited before those of its children.
    for (AbstractModel *child : model->children())
        eachActions(parent, child, visit);
}

HRESULT KVHyperlinks::Item(int32_t index, vynoldapi::Hyperlink **result)
{
    // Testing for less than 1 first keeps a negative index from turning into a huge size_t.
    if (!result || index < 1 || size_t(index) > m_links.size())
        return result ? DISP_E_BADINDEX : E_INVALIDARG;
    *result = tv_stdptr<vynoldapi::Hyperlink>(m_links[size_t(index) - 1]).detach();
    return S_OK;
}
