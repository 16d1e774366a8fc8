/*
 * Scripts walk from the styles of a master to one style, its levels, and the font or paragraph
 * format of a level. None of these objects stores formats: each carries a Style, which is a master
 * and a type, and looks up the text anew on every call. A level leads to the first paragraph of
 * that indent level in the title or body placeholder. Where none is found, a VynStyleSample stands
 * in. Each object is the parent of those it makes, starting from createTextStyles.
 */
#include "vyn/automation/slides/masters/text_styles.h"

#include "core/base/strings.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/text/fonts.h"
#include "vyn/automation/text/paragraph_formats.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/style_sample.h"

using zbase::tv_stdptr;

namespace {

// These values are the indexes that scripts pass to KVynTextStyles::Item. BodyStyle also serves as
// the count and upper bound, so the values must stay contiguous and the last one in step with
// both.
enum StyleType { DefaultStyle = 1, TitleStyle = 2, BodyStyle = 3 };

/// Formats that are given to a master's own texts are those of its styles. So each level stands for the paragraph of a
/// placeholder that has this level; without one a sample takes its place.
struct Style {
    PageRef master;
    // KVynTextStyles is made from a master alone and leaves this default unread; its Item() sets
    // the real type.
    int type = TitleStyle;

    // TxMaxLevel counts from 0, hence the added 1. Levels count from 1 here, and sample()
    // subtracts 1 again.
    int levels() const { return type == TitleStyle ? 1 : type == BodyStyle ? 5 : TxMaxLevel + 1; }
    HRESULT frame(IKCoreObject *parent, vynoldapi::TextFrame **out) const
    {
        if (type == DefaultStyle)
            return E_INVALIDARG; // plain text has no place of its own
        VynIndividualShape *placeholder =
            GetPlaceholderShape(master.get(), type == TitleStyle ? PlaceholderTitle : PlaceholderBody);
        tv_stdptr<vynoldapi::Shape> shape;
        // A master without the placeholder gives E_FAIL. Scripts see that from get_Ruler and
        // get_TextFrame, while fonts and paragraph formats fall back to the sample.
        const HRESULT hr = placeholder ? createZavShape(parent, placeholder, shape.put()) : E_FAIL;
        return SUCCEEDED(hr) ? shape->get_TextFrame(out) : hr;
    }
    HRESULT paragraph(IKCoreObject *parent, int level, vynoldapi::TextRange **out) const
    {
        tv_stdptr<vynoldapi::TextFrame> text;
        tv_stdptr<vynoldapi::TextRange> all, paragraphs;
        int32_t count = 0;
        HRESULT hr = frame(parent, text.put());
        if (SUCCEEDED(hr))
            hr = text->get_TextRange(all.put());
        // This range serves only for counting; the loop below fetches the paragraphs one by one
        // from the whole text.
        if (SUCCEEDED(hr))
            hr = all->Paragraphs(-1, -1, paragraphs.put());
        if (SUCCEEDED(hr))
            hr = paragraphs->get_Count(&count);
        // The first match wins: with indent levels 1, 2, 2 and level 2 wanted, the second
        // paragraph is returned.
        for (int32_t i = 1; i <= count && SUCCEEDED(hr); ++i) {
            tv_stdptr<vynoldapi::TextRange> paragraph;
            int32_t own = 0;
            hr = all->Paragraphs(i, 1, paragraph.put());
            // A paragraph whose level can't be read is skipped, whereas a failure to fetch one
            // ends the loop. The match is detached so that its reference passes to the caller.
            if (SUCCEEDED(hr) && SUCCEEDED(paragraph->get_IndentLevel(&own)) && own == level) {
                *out = paragraph.detach();
                return S_OK;
            }
        }
        // No match is a failure too, which tells the callers to take the sample.
        return FAILED(hr) ? hr : E_FAIL;
    }
    /// Empty when the master is gone.
    TextTarget sample(int level) const
    {
        ISlideBase *page = master.get();
        // Body level 3, for example, becomes TextTypeBody with level 2.
        return page ? TextTarget({ wholeText(VynStyleSample::create(page, type == TitleStyle ? TextTypeTitle : type == BodyStyle ? TextTypeBody : TextTypeOther, level - 1).get()) })
                    : TextTarget();
    }
};

// Base supplies the interface and this adds the style and level, so that collections and single
// objects are set up alike.
template <class Base> class StyleObject : public Base {
public:
    void init(IKCoreObject *parent, Style style, int level = 0)
    {
        m_style = std::move(style);
        m_level = level;
        this->_Create(parent->GetApplication(), parent);
    }

protected:
    template <class Object, class I> HRESULT make(I **out, const Style &style, int level = 0)
    {
        if (!out)
            return E_INVALIDARG;
        auto *object = zbase::KComObject<Object>::create();
        object->init(this, style, level);
        *out = object;
        return S_OK;
    }

    Style m_style;
    // Counts from 1; 0 means that the object stands for no single level.
    int m_level = 0;
};

class KVynTextStyleLevel : public StyleObject<KCoreObject<vynoldapi::TextStyleLevel>> {
    Z_MAP_BEGIN(KVynTextStyleLevel)
    Z_ITEM(vynoldapi::TextStyleLevel)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_ParagraphFormat(vynoldapi::ParagraphFormat **result) override
    {
        tv_stdptr<vynoldapi::TextRange> text;
        // Any failure of paragraph() leads to the sample, including the E_INVALIDARG that the
        // default style always gets. Once a paragraph is found, its own result is returned, even a
        // failure.
        return SUCCEEDED(m_style.paragraph(this, m_level, text.put())) ? text->get_ParagraphFormat(result)
                                                                       : CreateParagraphFormat(this, m_style.sample(m_level), result);
    }
    HRESULT get_Font(vynoldapi::Font **result) override
    {
        tv_stdptr<vynoldapi::TextRange> text;
        return SUCCEEDED(m_style.paragraph(this, m_level, text.put())) ? text->get_Font(result) : createTextFont(this, m_style.sample(m_level), result);
    }
};

class KVynTextStyleLevels : public StyleObject<KMadeItems<vynoldapi::TextStyleLevels>> {
    Z_MAP_BEGIN(KVynTextStyleLevels)
    Z_ITEM(vynoldapi::TextStyleLevels)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // The number depends on the type alone, so it is answered even when the master is gone.
    HRESULT get_Count(int32_t *result) override { return answer(result, m_style.levels()); }
    HRESULT Item(int32_t level, vynoldapi::TextStyleLevel **result) override
    {
        return level < 1 || level > m_style.levels() ? DISP_E_BADINDEX : make<KVynTextStyleLevel>(result, m_style, level);
    }

protected:
    // Index 0 makes level 1. Unlike Item, this checks no range and relies on the caller to stay
    // below the count.
    HRESULT makeItem(int index, IKCoreObject **out) override { return make<KVynTextStyleLevel>(out, m_style, index + 1); }
};

class KVynTextStyle : public StyleObject<KCoreObject<vynoldapi::TextStyle>> {
    Z_MAP_BEGIN(KVynTextStyle)
    Z_ITEM(vynoldapi::TextStyle)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Ruler(vynoldapi::Ruler **result) override
    {
        tv_stdptr<vynoldapi::TextFrame> frame;
        const HRESULT hr = m_style.frame(this, frame.put());
        // The frame is just a step on the way to the ruler. The default style has no frame, so its
        // ruler fails with E_INVALIDARG.
        return SUCCEEDED(hr) ? frame->get_Ruler(result) : hr;
    }
    HRESULT get_TextFrame(vynoldapi::TextFrame **result) override { return m_style.frame(this, result); }
    // This needs no frame, so it works for the default style as well.
    HRESULT get_Levels(vynoldapi::TextStyleLevels **result) override { return make<KVynTextStyleLevels>(result, m_style); }
};

class KVynTextStyles : public StyleObject<KNumberedItems<vynoldapi::TextStyles>> {
    Z_MAP_BEGIN(KVynTextStyles)
    Z_ITEM(vynoldapi::TextStyles)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Count(int32_t *result) override { return answer(result, int(BodyStyle)); }
    HRESULT Item(int32_t type, vynoldapi::TextStyle **result) override
    {
        // The new style shares the master and takes the index as its type: 2 gives the title
        // style, which has one level.
        return type < DefaultStyle || type > BodyStyle ? DISP_E_BADINDEX : make<KVynTextStyle>(result, { m_style.master, type });
    }
};

}

HRESULT createTextStyles(IKCoreObject *parent, const PageRef &master, vynoldapi::TextStyles **out)
{
    // The master is checked only on creation. Objects made from here on deal with its loss when
    // they are used.
    if (!out || !master.get())
        return out ? E_FAIL : E_INVALIDARG;
    auto *styles = zbase::KComObject<KVynTextStyles>::create();
    styles->init(parent, { master });
    *out = styles;
    return S_OK;
}
