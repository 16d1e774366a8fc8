#include "vyn/commands/edit/clipboard.h"

#include "core/app/application/application.h"
#include "core/api/enums.h"
#include "core/base/stream.h"
#include "core/drawing/group_shape.h"
#include "core/layer/clipboard.h"
#include "core/layer/input.h"
#include "core/layer/layer_control.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"
#include "vyn/api/application/application.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/shapes/shape_objects.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"

#include <QImage>
#include <QMimeData>
#include <QTemporaryFile>

using namespace vynMimeData;
using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

enum Id : ULONG { Duplicate = 3002, Cut = 43000, Copy = 43001, Paste = 43002 };

const NamedText cutStep { "vyn_vynuil", "Cut", "VyCUT" };
const NamedText pasteStep { "vyn_vynuil", "Paste", "VyPASTE" };
const NamedText duplicateStep { "vyn_vynuil", "Duplicate", "VyDUPLICATE" };

/// The text that has the caret; null when none is edited.
drawing::TextFrameControl *editedText()
{
    VynDocumentLayer *document = selection::document();
    AbstractContext *view = document ? document->getActiveContext() : nullptr;
    AbstractLayerControl *control = view ? document->getLayerControl(view) : nullptr;
    while (AbstractLayerControl *inner = control ? control->getActiveSubLayerCtrl() : nullptr)
        control = inner;
    auto *text = dynamic_cast<drawing::TextFrameControl *>(control);
    return text && text->getTextSelection(false) ? text : nullptr;
}

TxBeanGCPRange selectedRange(const drawing::TextFrameControl *text)
{
    const drawing::TextSelection *selection = text->getTextSelection(false);
    const int a = selection->getRef(), b = selection->getInsertion();
    return { std::min(a, b), std::abs(a - b) };
}

bool worksOnSlides()
{
    IKVynView *view = selection::view();
    return view && (view->GetKind() == ThumbnailsView || view->GetKind() == SorterView);
}

template <class Export>
QByteArray exported(Export &&write)
{
    tv_stdptr<IStream> stream;
    return SUCCEEDED(_XCreateFastStreamSpecial(stream.put())) && SUCCEEDED(write(stream.get())) ? readWholeStream(stream.get())
                                                                                               : QByteArray();
}

/// What the user works on, as data for the clipboard; null when that is nothing.
QMimeData *copied()
{
    if (const drawing::TextFrameControl *edited = editedText()) {
        const TxBeanGCPRange range = selectedRange(edited);
        auto *stream = dynamic_cast<KTextStreamBase *>(edited->textFrame()->textstream());
        if (!range.length || !stream)
            return nullptr;
        const QByteArray piece = exported([&](IStream *out) { return exportText(out, stream, range); });
        auto *data = new VynMimeData(TextCopied, piece);
        QString plain = stream->text(range.start, range.length);
        data->setText(plain.replace(QLatin1Char('\r'), QLatin1Char('\n')).replace(QLatin1Char('\v'), QLatin1Char('\n')));
        return data;
    }
    if (worksOnSlides()) {
        const std::vector<ISlide *> slides = selection::slides();
        const PageList pages(slides.begin(), slides.end());
        const QByteArray package
            = exported([&](IStream *out) { return exportPages(out, selection::presentation(), pages); });
        return package.isEmpty() ? nullptr : new VynMimeData(SlidesCopied, package);
    }
    const QList<AbstractShape *> shapes = selection::shapes();
    const ShapePointers pointers(shapes.begin(), shapes.end());
    const QByteArray package
        = pointers.empty() ? QByteArray() : exported([&](IStream *out) { return exportShapes(out, pointers); });
    return package.isEmpty() ? nullptr : new VynMimeData(ShapesCopied, package);
}

HRESULT removeSelected()
{
    if (const drawing::TextFrameControl *edited = editedText())
        return edited->getTextRange()->DeleteText(0);
    if (worksOnSlides()) {
        for (ISlide *slide : selection::slides()) {
            const HRESULT hr = slide->getPresentation()->slides()->remove(slide);
            if (FAILED(hr))
                return hr;
        }
        return S_OK;
    }
    for (AbstractShape *shape : selection::shapes())
        shape->getParent()->removeChild(shape);
    return S_OK;
}

void select(const ShapePointers &shapes)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    tv_stdptr<vynoldapi::ShapeRange> range;
    const QList<AbstractShape *> list(shapes.begin(), shapes.end());
    if (SUCCEEDED(createShapeRange(static_cast<vynoldapi::_Presentation *>(presentation), rangeOf(list).get(), range.put())))
        range->Select(VariantArg(KVariant(true)).value());
}

/// A copy on top of its original would not be seen.
void stepAside(VynShapeTree *page, const ShapePointers &added)
{
    constexpr double Step = 228600; // a quarter of an inch, EMU
    const auto isCovered = [&] {
        for (int i = 0; i < page->childCount(); ++i) {
            AbstractShape *other = page->childAt(i);
            if (std::find(added.begin(), added.end(), other) == added.end() && other->offset() == added.front()->offset()
                && other->extents() == added.front()->extents())
                return true;
        }
        return false;
    };
    while (!added.empty() && isCovered()) {
        for (AbstractShape *shape : added)
            shape->setOffset(shape->offset() + QPointF(Step, Step));
    }
}

HRESULT pasteShapes(const QByteArray &package, const NamedText &name)
{
    const auto slide = selection::slide();
    VynShapeTree *page = slide ? slide->getShapeTree() : nullptr;
    tv_stdptr<IStream> stream;
    ShapePointers added;
    if (!page || FAILED(createStreamOnBytes(package, stream.put())))
        return E_FAIL;
    {
        KTransToolGuard step(selection::transactionTool(), wstr(name.text()));
        const HRESULT hr = importShapes(stream.get(), page, &added);
        if (FAILED(hr))
            return hr;
        stepAside(page, added);
        step.done = 1;
    }
    select(added);
    return S_OK;
}

HRESULT pasteSlides(const QByteArray &package, const NamedText &name)
{
    SlidesImportEnvParam how;
    tv_stdptr<IStream> stream;
    IPresentation *presentation = selection::presentation();
    if (!presentation || FAILED(createStreamOnBytes(package, stream.put())))
        return E_FAIL;
    int before = 0, after = 0;
    presentation->slides()->getCount(&before);
    how.source = stream.get();
    how.target = presentation;
    how.position = before;
    const std::vector<ISlide *> selected = selection::slides();
    if (!selected.empty()) {
        presentation->slides()->indexOf(selected.back(), &how.position);
        ++how.position;
        IMasterBase *layout = selected.back()->getFollowedSlide();
        how.design = layout ? dynamic_cast<IMaster *>(layout->getFollowedSlide()) : nullptr;
    }
    {
        KTransToolGuard step(selection::transactionTool(), wstr(name.text()));
        const HRESULT hr = importPages(&how);
        if (FAILED(hr))
            return hr;
        step.done = 1;
    }
    presentation->slides()->getCount(&after);
    const auto info = selection::info();
    for (int i = 0; info && i < after - before; ++i)
        info->SelectSlide(presentation->slides()->item(how.position + i), i > 0);
    return S_OK;
}

HRESULT pasteIntoText(drawing::TextFrameControl *edited, const QMimeData *data)
{
    auto *stream = dynamic_cast<KTextStreamBase *>(edited->textFrame()->ensureTextStream());
    const QByteArray piece = ownData(data, TextPiece);
    if (!stream || (piece.isEmpty() && !data->hasText()))
        return E_FAIL;
    KTransToolGuard step(selection::transactionTool(), wstr(pasteStep.text()));
    IKTextRange *range = edited->getTextRange();
    const TxBeanGCPRange old = selectedRange(edited);
    HRESULT hr = old.length ? range->DeleteText(0) : S_OK;
    int added = 0;
    tv_stdptr<IStream> source;
    if (SUCCEEDED(hr) && !piece.isEmpty() && SUCCEEDED(createStreamOnBytes(piece, source.put()))) {
        hr = importText(source.get(), stream, old.start, &added);
        if (SUCCEEDED(hr))
            range->SetPos(old.start + added, 0);
    } else if (SUCCEEDED(hr)) {
        const QString text = data->text().replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(QLatin1Char('\n'), QLatin1Char('\r'));
        hr = range->InsertText(wstr(text), text.size(), nullptr);
    }
    if (FAILED(hr))
        return hr;
    if (drawing::AbstractTextframeVisual *visual = edited->textFrame()->textVisual())
        visual->autoFit(0);
    step.done = 1;
    return S_OK;
}

/// Pictures and texts of other programs become shapes of their own.
HRESULT pasteForeign(const QMimeData *data)
{
    const auto slide = selection::slide();
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> added;
    if (!slide || !presentation
        || FAILED(createShapes(static_cast<vynoldapi::_Presentation *>(presentation), slide->getShapeTree(), shapes.put())))
        return E_FAIL;
    if (data->hasImage()) {
        QTemporaryFile file(QDir::tempPath() + QStringLiteral("/XXXXXX.png"));
        const auto image = qvariant_cast<QImage>(data->imageData());
        if (image.isNull() || !file.open() || !image.save(&file, "PNG") || !file.flush())
            return E_FAIL;
        return shapes->AddPicture(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, -1, -1, -1, -1, added.put());
    }
    if (!data->hasText())
        return E_FAIL;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    KTransToolGuard step(selection::transactionTool(), wstr(pasteStep.text()));
    constexpr float Width = 400, Height = 40;
    HRESULT hr = shapes->AddTextbox(oldapi::ZavTextOrientation(1), -1, -1, Width, Height, added.put());
    if (SUCCEEDED(hr))
        hr = added->get_TextFrame(frame.put());
    if (SUCCEEDED(hr))
        hr = frame->get_TextRange(text.put());
    if (SUCCEEDED(hr))
        hr = text->put_Text(zbase::tv_bstr(data->text()).get());
    step.done = SUCCEEDED(hr);
    return hr;
}

class KCommand_Copy final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        QMimeData *data = copied();
        if (!data)
            return E_FAIL;
        zav_io::ClipboardManager::Instance()->getClipboard()->setData(data);
        if (id != Cut)
            return S_OK;
        KTransToolGuard step(selection::transactionTool(), wstr(cutStep.text()));
        const HRESULT hr = removeSelected();
        step.done = SUCCEEDED(hr);
        return hr;
    }
    HRESULT Get(ULONG id, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        const drawing::TextFrameControl *edited = editedText();
        const bool has = edited ? selectedRange(edited).length > 0
                                : worksOnSlides() ? !selection::slides().empty() : !selection::shapes().isEmpty();
        item->setEnabled(has && (id == Copy || !isActiveDocumentReadOnly()));
        return S_OK;
    }
};

class KCommand_Paste final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const QMimeData *data = zav_io::ClipboardManager::Instance()->getClipboard()->getData();
        if (!data)
            return E_FAIL;
        drawing::TextFrameControl *edited = editedText();
        switch (contentKindOf(data)) {
        case SlidesCopied: return pasteSlides(ownData(data, SlidesPackage), pasteStep);
        case ShapesCopied: return pasteShapes(ownData(data, Drawings), pasteStep);
        default: return edited ? pasteIntoText(edited, data) : pasteForeign(data);
        }
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        // What lies there is looked at when it is pasted: asking other programs all the time would cost too much.
        item->setEnabled(selection::presentation() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

class KCommand_Duplicate final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const std::unique_ptr<QMimeData> data(copied());
        switch (contentKindOf(data.get())) {
        case SlidesCopied: return pasteSlides(ownData(data.get(), SlidesPackage), duplicateStep);
        case ShapesCopied: return pasteShapes(ownData(data.get(), Drawings), duplicateStep);
        default: return E_FAIL;
        }
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        item->setVisible(true);
        item->setEnabled(!editedText() && (worksOnSlides() ? !selection::slides().empty() : !selection::shapes().isEmpty())
            && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

}

CommandRows clipboardCommands()
{
    static KCommand_Copy copy;
    static KCommand_Paste paste;
    static KCommand_Duplicate duplicate;
    return {
        { CommandRow::Document, Cut, { StateEnabled }, &copy },
        { CommandRow::Document, Copy, { StateEnabled }, &copy },
        { CommandRow::Document, Paste, { StateEnabled }, &paste },
        { CommandRow::Document, Duplicate, { StateVisible, StateEnabled }, &duplicate },
    };
}
