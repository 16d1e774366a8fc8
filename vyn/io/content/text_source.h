#pragma once
#include "core/text/text_ids.h"
#include "core/text/text_stream_face.h"
#include "vyn/io/content/attributes.h"

#include <array>
#include <map>

class KVynExportEnv;
struct ISlideBase;
namespace drawing {
class AbstractShape;
class AbstractTextFrame;
}

/// Formats as plain numbers, by their attributes.
using FlatFormat = std::map<uint32_t, int32_t>;

/// How text looks where it says nothing itself: what readers of old formats take from the master.
struct FlatLevel {
    FlatFormat paragraph, run;
};
constexpr int FlatLevels = 5;
using FlatTextStyle = std::array<FlatLevel, FlatLevels>;
/// By the kind of text, from title to quarter body. Kinds without styles of their own follow title or body.
using FlatTextStyles = std::array<FlatTextStyle, TextTypeQuarterBody + 1>;

class KTextFontBase;
/// What letters look like, as old formats say it. scale: of texts that are shrunk to fit.
FlatFormat flatRun(KTextFontBase &font, KVynExportEnv &env, double scale);
/// Old formats have no word for capitals, so the letters themselves become some.
QString shownLetters(const QString &text, KTextFontBase &font);
/// Nor for struck ones: each has a line behind it there, so that nobody reads as valid what was taken back. Equations are longer or
/// shorter there, too. Tells where a position of the text is then; asked in their order, each costs only its own part.
class ToldPositions {
public:
    explicit ToldPositions(AbstractTextStream *stream)
        : m_stream(stream)
    {
    }
    int of(int position);

private:
    AbstractTextStream *m_stream;
    int m_at = 0, m_added = 0; ///< the end of the last whole run, and what came in before it
};

/// Those of a master; of the document itself without a page.
FlatTextStyles flatTextStyles(KVynExportEnv &env, ISlideBase *master);
void writeTextStyles(KContentWriter &out, const FlatTextStyles &styles);

/// Of texts that name none.
int usualLanguage(KVynExportEnv &env);

/// What old formats call the text: a TextStyleType, by the placeholder that holds it.
int textTypeOf(const drawing::AbstractShape *shape);

/// Tells one text with the formats that differ from its style.
class KTextSourImpl {
public:
    KTextSourImpl(KVynExportEnv &env, drawing::AbstractTextFrame *frame, int type, const FlatTextStyles &styles);
    void Translate(KContentWriter &out);

private:
    void writeParagraph(KContentWriter &out, int index);
    void writeRuns(KContentWriter &out, const TxBeanGCPRange &paragraph, const FlatFormat &style);
    void writeTextFields(KContentWriter &out);
    void writeInteractionRanges(KContentWriter &out);
    void writeSpecialInfoRuns(KContentWriter &out);
    void placeLevels();

    KVynExportEnv &m_env;
    drawing::AbstractTextFrame *m_frame;
    const int m_type;
    const FlatTextStyle &m_style;
    const bool m_hasOnlyLevels; ///< the text of a master says nothing that its styles don't say
    double m_scale = 1;
    std::vector<int> m_levels; ///< of each paragraph, as it is told
};
