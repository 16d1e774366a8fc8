/*
 * Opens the bytes of a presentation as a document of its own in memory and writes slides from it
 * for others. An UnpackedCopy always has a presentation, empty until the bytes are read, and
 * slide() tells whether that worked. presentationForOthers finds out what an embedded file is, has
 * its slides written without notes and comments, and converts them when the file had another
 * format. A counter for each thread ends this for files nested too deeply.
 */
#include "vyn/io/clipboard/unpacked_copy.h"

#include "core/base/filter_medium.h"
#include "core/base/stream.h"
#include "core/drawing/data_mgr.h"
#include "core/markup/filter_service.h"
#include "core/store/data_layer.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/filter_service.h"
#include "vyn/io/filters/outside_converter.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/slides/slide.h"

#include <QScopedValueRollback>

#include <algorithm>

using zbase::tv_stdptr;

UnpackedCopy::UnpackedCopy()
{
    // The other constructors run this first, so the presentation exists even when reading fails,
    // and the destructor can always end it.
    tv_stdptr<IKDataLayer> store;
    _zav_CreateDataLayer(store.put());
    KPresentation::create(store.get(), m_presentation.put());
    m_presentation->isPart = true;
}

UnpackedCopy::UnpackedCopy(const QByteArray &package, const CopiedLinks &links)
    : UnpackedCopy()
{
    read(package);
    places().set(links.folder);
    places().learn(links.known);
}

UnpackedCopy::UnpackedCopy(const PreparedFile &file, const WholeLinks::Source &from)
    : UnpackedCopy()
{
    // Set before the file is read, so it already holds for the links that come in with it.
    // WholeLinks likewise has to be there before fill, and is applied after it.
    places().setOfStrangers(true);
    const WholeLinks links(m_presentation.get(), from);
    m_isRead = SUCCEEDED(file.fill(static_cast<IPresentation *>(m_presentation.get()), nullptr));
    links.apply();
}

void UnpackedCopy::read(const QByteArray &package)
{
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    createStreamOnBytes(package, &medium.stream);
    const KFilterMediumGuardian guardian(medium);
    m_isRead = SUCCEEDED(readDocument(QStringLiteral("pptxrw"), &medium, static_cast<IPresentation *>(m_presentation.get())));
}

drawing::LinkFolder &UnpackedCopy::places() const
{
    tv_stdptr<IKDrawingDataMgr> data;
    m_presentation->getDrawingDataManager(data.put());
    // The reference belongs to what the presentation holds, so it mustn't be kept longer than this
    // copy.
    return drawing::linkFolderOf(data->pictureStore());
}

UnpackedCopy::~UnpackedCopy() { m_presentation->terminate(); }

// Null after a failed reading, which the writers below use as their test before they make a
// stream.
ISlide *UnpackedCopy::slide() const { return m_isRead ? m_presentation->slides()->item(0) : nullptr; }

/// By what the bytes are. Only what can be written as it was read: of all else, a new presentation would be made.
static PreparedFile readPresentation(const QByteArray &bytes)
{
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    createStreamOnBytes(bytes, &medium.stream);
    const KFilterMediumGuardian guardian(medium);
    std::vector<FilterReader> readers = KVynFilterService::readersFor(&medium);
    readers.erase(std::remove_if(readers.begin(), readers.end(), [](const FilterReader &reader) { return isExportFormat(reader.type->format); }), readers.end());
    return KVynFilterService::prepare(readers, &medium, nullptr, nullptr);
}

/// Colleagues wrote them to each other, and nobody sees them on an object.
static void dropComments(ISlide *slide)
{
    tv_stdptr<IComments> comments;
    tv_stdptr<IComment> last;
    slide->getComments(comments.put());
    // Takes the last one each time, so the others keep their places, until none is left or one
    // can't be had.
    while (comments && comments->Count() && SUCCEEDED(comments->Item(comments->Count() - 1, last.put())))
        comments->Remove(last.get());
}

static QByteArray slidesForOthers(const PreparedFile &file, const WholeLinks::Source &from)
{
    const UnpackedCopy copy(file, from);
    PageList slides;
    // The number of slides collected is the index of the next, and the first null ends the loop.
    // Notes and comments go from this copy only, as the caller's bytes aren't touched.
    while (ISlide *slide = copy.get()->slides()->item(int(slides.size()))) {
        slide->setNotesPage(nullptr);
        dropComments(slide);
        slides.push_back(slide);
    }
    tv_stdptr<IStream> stream;
    const bool isWritten = copy.slide() && SUCCEEDED(_XCreateFastStreamSpecial(stream.put())) && SUCCEEDED(exportPages(stream.get(), copy.get(), slides));
    return isWritten ? readWholeStream(stream.get()) : QByteArray();
}

QByteArray slidesForOthers(const QByteArray &package, const WholeLinks::Source &from) { return slidesForOthers(readPresentation(package), from); }

/// As a file of that format.
static QByteArray converted(const QByteArray &package, int format)
{
    // Reads the package as pptx, so it takes what slidesForOthers wrote and not the bytes of the
    // embedded file.
    const UnpackedCopy copy(package);
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    const KFilterMediumGuardian guardian(medium);
    const bool isWritten = copy.slide() && SUCCEEDED(_XCreateFastStreamSpecial(&medium.stream))
        && SUCCEEDED(KVynFilterService::save(&medium, format, nullptr, static_cast<IPresentation *>(copy.get())));
    return isWritten ? readWholeStream(medium.stream) : QByteArray();
}

std::optional<QByteArray> presentationForOthers(const EmbeddedFile &file)
{
    // The outermost call counts as 1 and one inside it as 2; at 3 no slides are written any more.
    // The rollback restores the count on each way out.
    constexpr int Deepest = 3; // a file may hold itself
    static thread_local int depth = 0;
    const QScopedValueRollback<int> deeper(depth, depth + 1);
    if (isForeignPresentation(file.name, file.bytes)) // another program would have to convert it
        return QByteArray();
    const PreparedFile read = readPresentation(file.bytes);
    const FileType *type = fileTypeById(read.filterId), *named = fileType(formatOfPath(file.name));
    // No value means that the file couldn't be recognised or wants a password. Empty bytes mean
    // that it's foreign, too deep or couldn't be written, so callers have to tell the two apart.
    if (!type || read.result == IoPasswordNeeded)
        return std::nullopt;
    const QByteArray slides = depth < Deepest ? slidesForOthers(read, { true }) : QByteArray();
    // The name decides the format only when it belongs to the same module as what the bytes turned
    // out to be; otherwise the bytes decide. Slides are already pptx at this point, so that format
    // needs no second pass.
    const int format = named && !qstrcmp(named->module, type->module) ? named->format : type->format;
    return slides.isEmpty() || format == FormatPptx ? slides : converted(slides, format);
}
