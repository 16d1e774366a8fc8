/*
 * Reads and writes the named tags of shapes and slides and works out the filler text of a unit.
 * SimpleTags loads the tag list on first use through loadTags, which shapes and slides supply in
 * their own way. WmTags reads its values from such a list.
 */
#include "vyn/model/units/unit_tags.h"

#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/runtime/texts.h"
#include "vyn/model/slides/slide.h"

namespace beautify {

// A list once loaded is kept. If reading found none, the member stays null and a later call with
// create tries again.
IKTags *SimpleTags::tags(bool create) const
{
    if (!m_tags)
        loadTags(m_tags.put(), create);
    return m_tags.get();
}

QString SimpleTags::value(const char *name, const QString &otherwise) const
{
    const QString value = tags(false) ? m_tags->value(QLatin1String(name)) : QString();
    // A tag that is empty counts as missing.
    return value.isEmpty() ? otherwise : value;
}

HRESULT SimpleTags::store(const QString &name, const QString &value)
{
    return tags(true) ? m_tags->setValue(name, value) : E_FAIL;
}

HRESULT ShapeTags::loadTags(IKTags **out, bool create) const
{
    return m_shape ? m_shape->GetTags(out, create) : E_FAIL;
}

HRESULT SlideTags::loadTags(IKTags **out, bool create) const
{
    return m_slide ? m_slide->getTags(out, create) : E_FAIL;
}

bool WmTags::isBeautified() const
{
    return m_tags->value("ZAV_WM_BEAUTIFY_FLAG") == QLatin1String("#wm#");
}

QString WmTags::templateIndex() const
{
    return m_tags->value("ZAV_WM_TEMPLATE_INDEX");
}

QString WmTags::presetText() const
{
    const QString text = m_tags->value("ZAV_WM_UNIT_PRESET_TEXT");
    const QString kind = m_tags->value("ZAV_WM_UNIT_PRESET_TEXT_INDEX"), length = m_tags->value("ZAV_WM_UNIT_PRESET_TEXT_LEN");
    // A stored text wins; otherwise both kind and length are needed to make one.
    if (!text.isEmpty() || kind.isEmpty() || length.isEmpty())
        return text;
    constexpr int Longest = 100000; // Tags come from files.
    // A greater length gives no text at all instead of a shortened one.
    return length.toInt() > Longest ? QString() : presetFillerText(kind.toInt(), length.toInt());
}

QString presetFillerText(int kind, int length)
{
    static const QString prompt = NamedText("Please Enter Your Text Here.").text();
    static const struct {
        QString text;
        QLatin1String gap; ///< behind each whole copy
    } fillers[] = {
        { NamedText("Please Enter Your Title Here").text(), {} },
        { NamedText("Please Enter Your SubTitle Here").text(), {} },
        { prompt, {} },
        { "LOREM IPSUM DOLOR", QLatin1String(" ") },
        { "Lorem ipsum dolor sit amet, consectetur adipisicing elit.", {} },
        { "Lorem ipsum dolor sit amet, consectetur adipisicing elit, \t\t\t\t\t\t\t\t   sed do eiusmod tempor incididunt ut labore et "
          "dolore magna aliqua. Ut enim ad minim veniam, \t\t\t\t\t\t\t\t   quis nostrud exercitation ullamco laboris nisi ut aliquip ex "
          "ea commodo consequat.",
            QLatin1String("\n") },
        { prompt.repeated(5), QLatin1String("\n") },
    };
    if (kind < 0 || size_t(kind) >= std::size(fillers) || length <= 0)
        return {};
    const auto &[text, gap] = fillers[kind];
    QString result;
    // Whole copies are added while more than one is still needed, then the rest is cut to fit. For
    // kind 3 and a length of 40, two copies of 17 with their gaps make 36, and "LORE" fills up. A
    // gap may have one character at most, or the result could grow past the length.
    while (length - result.size() > text.size())
        result += text + gap;
    return result + text.left(length - result.size());
}

}
