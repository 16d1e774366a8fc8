/*
 * Turns pieces of text into a small package and back, to carry them between texts. Writing gathers
 * the ranges in one loose text and puts it out as a single text body; reading fills another loose
 * text from that body. From there either the characters are inserted and the paragraphs formatted
 * afterwards, or only the looks are laid over an existing text. The attribute whole travels along
 * and tells whether the last paragraph mark belongs to the piece or merely closes it.
 */
#include "modules/pptxrw/text_exchange.h"

#include "core/drawing/data_mgr.h"
#include "core/maths/math_editor.h"
#include "core/text/font_info.h"
#include "core/text/font_table.h"
#include "core/text/text_stream.h"
#include "modules/pptxrw/read_host.h"
#include "modules/pptxrw/write_host.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/text/text_frame.h"

#include <QBuffer>

#include <utility>

namespace pptxrw {

using namespace xml::literals;
using zbase::tv_stdptr;

// Writer and reader both go by this name; a piece without such a part can't be read.
static const QString kPart = QStringLiteral("text.xml");

/// A text that is in no document yet: without undo and views.
class LooseText {
public:
    LooseText()
        : m_frame(new VynTextFrame)
    {
        m_frame->ensureTextStream();
    }
    // Gives up the one reference held since the constructor. A copy would give it up a second
    // time, hence none are allowed.
    ~LooseText() { m_frame->decRef(); }
    LooseText(const LooseText &) = delete;
    VynTextFrame *frame() const { return m_frame; }
    KTextStreamBase *stream() const { return dynamic_cast<KTextStreamBase *>(m_frame->ensureTextStream()); }

private:
    VynTextFrame *m_frame;
};

/// Runs and fields, one after another.
static bool insertRuns(KTextStreamBase *text, int position, const TxData &piece, int length)
{
    // Counts through the piece, across all spans. Each step takes either one field, which fills a
    // single position, or the letters up to the next field, the end of the span or length. With a
    // field at 2 in a span of 5, that makes letters 0 to 1, the field, then letters 3 to 4.
    int at = 0;
    for (const TxSpan &span : piece.spans) {
        for (const int end = std::min(at + span.length, length); at < end;) {
            const int field = piece.fieldAt(at);
            const int next = field < piece.fields.size() ? piece.fields[field].pos : length;
            HRESULT result = S_OK;
            if (next == at) {
                KPlaceholderFilter *copy = nullptr;
                // The piece keeps its own field; the text gets a clone, whose reference is
                // released once it is inserted.
                result = piece.fields[field].filter->clone(&copy);
                if (SUCCEEDED(result))
                    result = text->InsertPlaceholderRaw(position + at, zbase::adoptPtr(copy).get(), span.chp.get());
                ++at;
            } else {
                const int count = std::min(next, end) - at;
                const auto *characters = reinterpret_cast<const WCHAR *>(piece.text.utf16()) + at;
                result = text->InsertTextEx(position + at, 0, characters, count, span.chp.get(), 0);
                at += count;
            }
            if (FAILED(result))
                return false;
        }
    }
    return true;
}

/// The format of a paragraph from another text, whose list it brings along.
static zav::KPropertyBagRef withOwnList(KTextStreamBase *text, zav::KPropertyBagRef format, const TxData &from)
{
    // A list id is an index into the lists of its own text and means nothing in another one. The
    // entry is therefore looked up or added in the target, and the format gets the index it has
    // there.
    const int entry = format.has(Pap::ListId) ? int(format.value(Pap::ListId)) : -1;
    if (entry >= 0 && entry < from.lists.size())
        format.set(Pap::ListId, text->ensureListEntry(from.lists[entry]));
    return format;
}

/// A paragraph that begins in the piece looks as it did there. The last one may go on with what stood there before.
static void formatParagraphs(KTextStreamBase *text, int position, const TxData &piece, int length)
{
    // Looks at the neighbours of the inserted characters, so the piece must be in the text by now.
    const bool isAtStart = position == 0 || text->GetTextChar(position - 1) == TxParagraphMark;
    const bool endsParagraph = text->GetTextChar(position + length) == TxParagraphMark;
    int at = 0;
    for (const TxPara &para : piece.paras) {
        const int start = std::exchange(at, at + para.length);
        // Take two paragraphs of 3 characters each, inserted without the last mark, so length is
        // 5. The first is formatted only if the piece begins a paragraph. The second would end at
        // 6, beyond length, and is formatted only if the text has a mark right behind the piece,
        // which then serves as its own.
        if (start >= length || (at > length && !(start && endsParagraph)) || (!start && !isAtStart))
            continue;
        text->SetParaProp({ position + start, para.length }, withOwnList(text, para.pap, piece).get(), TxReplace, 0, 0);
    }
}

/// Only what lies in that range, with a mark at its end: its own where there is one.
static TxData cutOut(KTextStreamBase *text, const TxBeanGCPRange &range, bool *isWhole)
{
    TxData data = text->data();
    const int last = data.text.size() - 1;
    *isWhole = range.length && data.text.at(range.end() - 1) == QChar(TxParagraphMark);
    // In a text of abc, mark, def, mark, the range from 1 with length 3 ends on a mark: it is
    // whole and end is 3. With length 2 it isn't whole, but end is 3 again. Both give bc and a
    // mark.
    const int end = std::min(range.end() - *isWhole, last);
    const zav::KPropertyBagRef mark = data.spans.at(data.spanAt(end)).chp;
    data.boxStyles.reset();
    // The tail goes before the front, as range.start and end count in the uncut text. The closing
    // mark gets the format found at end, which was fetched before the cut.
    data.replace(end, last + 1 - end, QString(QChar(TxParagraphMark)), mark);
    data.replace(0, range.start, {}, emptyTextBag());
    return data;
}

QByteArray writeTextPiece(KPresentation *presentation, const std::vector<TxPart> &parts)
{
    const LooseText piece;
    bool isWhole = false, isFirst = true;
    for (const TxPart &part : parts) {
        auto *text = dynamic_cast<KTextStreamBase *>(part.text);
        if (!text)
            continue;
        // Each part overwrites isWhole, so the last one decides for the piece.
        TxData data = cutOut(text, part.range, &isWhole);
        if (std::exchange(isFirst, false)) {
            piece.stream()->setData(std::move(data));
            // The frame's properties come along only if the one part covers the text from its
            // start to its last mark.
            if (isWhole && parts.size() == 1 && !part.range.start && part.range.length == text->GetLength())
                piece.frame()->setFrameProperties(*text->GetTextFrame());
            continue;
        }
        // The paragraph is opened before the final mark, and the part goes between the two without
        // its own mark. From bc and a mark, a part x gives bc, mark, x, mark.
        piece.stream()->InsertParagraph(piece.stream()->GetLength() - 1);
        const int position = piece.stream()->GetLength() - 1, length = data.text.size() - 1;
        insertRuns(piece.stream(), position, data, length);
        formatParagraphs(piece.stream(), position, data, length);
    }

    PageNames names;
    names.source = presentation;
    names.isWithoutPage = true;
    WriteHost host(presentation, names);
    tv_stdptr<IKFontTable> fonts;
    presentation->getFontTable(fonts.put());
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter package(&buffer);
    package.reserve(kPart);
    xml::Writer out;
    dml::WriteContext c { out, &package, kPart };
    c.fonts = fonts.get();
    c.host = &host;
    out.start("text")
        .attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
        .attribute("whole", isWhole);
    // Relationships are collected while the body is written, so they are set on the part only
    // afterwards.
    dml::writeTextBody(c, "txBody", piece.frame());
    package.add(kPart, QStringLiteral("application/xml"), out.finish());
    package.setRelationships(kPart, c.relationships);
    return package.finish() ? buffer.data() : QByteArray();
}

/// False when the piece can't be read.
static bool readTextPiece(KPresentation *presentation, const QByteArray &piece, const LooseText &out, bool *isWhole)
{
    const auto package = opc::Package::fromBytes(piece);
    // Bytes that are no package, or lack the part, give an empty text here, and the missing root
    // ends the reading before the package is used.
    xml::Reader reader(package ? package->read(kPart) : QByteArray());
    if (!reader.readRoot())
        return false;
    *isWhole = reader.boolean("whole"_x);
    const SlideNumbers numbers;
    ReadHost host(presentation, numbers);
    tv_stdptr<IKDrawingDataMgr> pictures;
    tv_stdptr<IKFontTable> fonts;
    presentation->getDrawingDataManager(pictures.put());
    presentation->getFontTable(fonts.put());
    // This changes the package, so it comes before the body fetches anything from it.
    leaveOutUnseen(*package, pictures.get());
    dml::ReadContext c { reader, package.get(), kPart, pictures.get(), fonts.get(), &host };
    for (xml::Children body(reader); body.next();)
        dml::readTextBody(c, out.frame());
    return true;
}

int insertTextPiece(KPresentation *presentation, KTextStreamBase *text, int position, const QByteArray &piece)
{
    const LooseText read;
    bool isWhole = false;
    if (!readTextPiece(presentation, piece, read, &isWhole))
        return -1;
    // Works on the loose text, before its data is taken: the length and runs below must be those
    // after equations were written out.
    if (!omath::takesEquations(text->GetTextFrame()))
        omath::MathEditor(read.frame()).writeOut();
    const TxData &data = read.stream()->data();
    // A whole piece brings its last mark and so ends a paragraph; otherwise the mark stays behind.
    // For bc and a mark that is 3 or 2 characters.
    const int length = data.text.size() - !isWhole;
    // At the latest before the final mark, which has to remain the end of the text.
    position = std::clamp(position, 0, text->GetLength() - 1);
    if (!insertRuns(text, position, data, length))
        return -1;
    formatParagraphs(text, position, data, length);
    return length;
}

bool applyTextFormat(KPresentation *presentation, drawing::AbstractTextFrame *frame, const QByteArray &piece)
{
    const LooseText read;
    bool isWhole = false;
    auto *text = dynamic_cast<KTextStreamBase *>(frame->ensureTextStream());
    if (!text || !readTextPiece(presentation, piece, read, &isWhole))
        return false;
    // What letters mean stays: equations, links, fields.
    IKFontInfo(TextTarget({ wholeText(frame) })).ClearFormats();
    const TxData look = read.stream()->data();
    // Where the model paragraph starts in the look, and where the current one starts in the text.
    int from = 0, at = 0;
    // A copy, since the loop changes the formats of the text it walks through.
    const QVector<TxPara> paras = text->data().paras;
    for (int i = 0; i < paras.size(); ++i) {
        // Paragraphs beyond the last model go on with that one.
        const TxPara &model = look.paras.at(std::min(i, look.paras.size() - 1));
        zav::KPropertyBagRef letters = look.spans.at(look.spanAt(from)).chp;
        for (const uint32_t id : { uint32_t(Chp::Actions), uint32_t(Chp::FieldId), uint32_t(Chp::FieldType),
                 uint32_t(Chp::FieldFormat), uint32_t(Chp::Math), uint32_t(Chp::MathStructure) })
            letters.remove(id);
        const TxBeanGCPRange para { at, paras[i].length };
        // Letters take the format of the model's first letter. It is merged, so properties that
        // the model lacks stay, while the paragraph format is replaced as a whole.
        text->SetTextProp(para, letters.get(), TxMerge, 0, 0, nullptr);
        text->SetParaProp(para, withOwnList(text, model.pap, look).get(), TxReplace, 0, 0);
        at = para.end();
        // Stops at the start of the last model: with models of 4 and 6 characters, three
        // paragraphs read from 0, 4 and 4.
        from += i + 1 < look.paras.size() ? model.length : 0;
    }
    frame->setFrameProperties(*read.frame());
    return true;
}

}
