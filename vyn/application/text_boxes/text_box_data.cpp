/*
 * Keeps sample text boxes as shapes on the one slide of a hidden presentation, and in a file as a
 * package of exported shapes. The first call that needs them runs load, which builds the
 * presentation, tries for the write lock and sorts the shapes from the file by two tags, one for
 * the kind and one for the name. Boxes are copied in and out the same way: packageOf turns shapes
 * into bytes, and unpack puts them on another page. Changes stay in memory until save is called.
 */
#include "vyn/application/text_boxes/text_box_data.h"

#include "core/base/link_address.h"
#include "core/base/new_file.h"
#include "core/base/stream.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/clipboard/keep_look.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/release_placeholder.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/text_frame.h"

#include <QDir>
#include <QFile>

using drawing::AbstractShape;
using drawing::TextBoxType;
using zbase::tv_stdptr;

namespace {

// These tags are saved with the shapes, and load has nothing else to tell the box of a kind from a
// kept one.
const QString kName = QStringLiteral("TEXTBOXNAME"), kKind = QStringLiteral("TEXTBOXKIND");

QString tagOf(AbstractShape *shape, const QString &name)
{
    tv_stdptr<IKTags> tags;
    return shape->GetTags(tags.put(), 0) == S_OK && tags ? tags->value(name) : QString();
}

void setTag(AbstractShape *shape, const QString &name, const QString &value)
{
    tv_stdptr<IKTags> tags;
    if (SUCCEEDED(shape->GetTags(tags.put(), 1)) && tags)
        value.isEmpty() ? tags->remove(name) : tags->setValue(name, value);
}

QByteArray packageOf(const ShapePointers &shapes)
{
    tv_stdptr<IStream> stream;
    const bool isWritten = SUCCEEDED(_XCreateFastStreamSpecial(stream.put())) && SUCCEEDED(exportShapes(stream.get(), shapes));
    return isWritten ? readWholeStream(stream.get()) : QByteArray();
}

// An empty package, a null page or a failing stream gives no shapes. So the result of a failed
// packageOf can be passed straight in, and the caller just counts what comes out.
ShapePointers unpack(const QByteArray &package, VynShapeTree *page)
{
    tv_stdptr<IStream> stream;
    ShapePointers shapes;
    if (!package.isEmpty() && page && SUCCEEDED(createStreamOnBytes(package, stream.put())))
        importShapes(stream.get(), page, &shapes);
    return shapes;
}

/// From which the files count that a box shows.
WholeLinks::Source placeOf(IPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(presentation->getDrawingDataManager(data.put())))
        return { true };
    const drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
    return { true, places.path(), places.known() };
}

/// What a file says of the box beyond its looks, such as that it means nothing to people who can't see it.
zav::RawParts withoutRemarks(const zav::RawParts &all)
{
    zav::RawParts looks;
    for (const zav::RawParts::Part &part : all.parts()) {
        if (!part.owner.startsWith(QLatin1String("cNvPr")) && !part.owner.startsWith(QLatin1String("nvPr")))
            looks.append(part);
    }
    return looks;
}

/// Bullets of a level that nobody uses would call their server wherever people send what they write.
void dropWebPictures(IPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(presentation->getDrawingDataManager(data.put())))
        return;
    for (const auto &picture : drawing::linkedPictures(data->pictureStore())) {
        if (!leadsOut(picture->fileName()))
            continue;
        drawing::keepCopyOfLink(picture.get());
        picture->setFileName({});
    }
}

/// Without a place for titles, which would take the copies in.
VynShapeTree *addBlankSlide(KPresentation *presentation)
{
    IMaster *master = presentation->designs()->masterItem(0);
    ISlideLayout *layout = nullptr;
    // Ends at the first layout that has nothing but header and footer placeholders. One without
    // placeholders passes too, as all_of holds for an empty list. When none fits, the last layout
    // is taken.
    for (int i = 0; i < master->followLayoutCount(); ++i) {
        layout = master->followLayout(i);
        const auto placeholders = slidePlaceholders(layout);
        if (std::all_of(placeholders.begin(), placeholders.end(),
                [](const VynIndividualShape *shape) { return isHeaderFooterType(shape->placeholderType()); }))
            break;
    }
    tv_stdptr<ISlide> slide;
    presentation->beginUpdateScope(); // it has no history
    const HRESULT hr = insertSlide(presentation, 0, slide.put(), layout);
    presentation->endUpdateScope();
    return SUCCEEDED(hr) ? slide->getShapeTree() : nullptr;
}

}

// The result is always one of the six kinds: types beyond Body count as Body, and so does a shape
// without a frame of this type. A vertical subtitle is 1 + 3 = 4.
int textBoxKindOf(const AbstractShape *box)
{
    const auto *frame = dynamic_cast<const VynTextFrame *>(box->textFrame());
    const int type = frame ? std::min(int(frame->textBoxType()), int(TextBoxType::Body)) : -1;
    const bool isVertical = frame && frame->verticalType() != drawing::TextVerticalType::Horizontal;
    return (type < 0 ? int(TextBoxType::Body) : type) + (isVertical ? TextBoxDataMgr::Vertical : 0);
}

TextBoxDataMgr &TextBoxDataMgr::instance()
{
    static TextBoxDataMgr manager(zrt::dirs::templates() + QStringLiteral("theme_textbox/textboxdefaults"));
    return manager;
}

TextBoxDataMgr::TextBoxDataMgr(const QString &file)
    : m_file(file)
{
}

TextBoxDataMgr::~TextBoxDataMgr()
{
    // The lock is held for as long as the manager lives, which keeps a second one on the same file
    // read-only.
    if (m_lock > 0)
        _XFileUnlockWrite(m_lock);
}

// ---------------------------------------------------------------------------------------------------------------- file

void TextBoxDataMgr::load()
{
    // The store doubles as the sign that loading is done.
    if (m_store)
        return;
    m_store = std::make_unique<OpenFreePresentationFileHelper>();
    m_store->makeBlank();
    m_page = addBlankSlide(m_store->document());
    QDir().mkpath(QFileInfo(m_file).path());
    QFile file(m_file);
    // There has to be a file to lock, so an empty one is made. It unpacks to no shapes, and all
    // kinds then get their built-in box.
    if (!file.exists())
        file.open(QIODevice::WriteOnly);
    file.close();
    m_lock = _XFileLockWrite(wstr(m_file));
    m_isReadOnly = m_lock <= 0;
    m_theme.resize(ThemeTextBoxes);
    // Reading waits until the lock was tried for, so the manager that holds it starts from the
    // content that its save will replace. Without the lock the boxes are read all the same.
    for (AbstractShape *shape : unpack(file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray(), m_page)) {
        Box box { tagOf(shape, kName), -1, false, shape };
        const QString kind = tagOf(shape, kKind);
        // The kind goes before the name. A shape with neither tag gets into no list, so the next
        // save leaves it out.
        if (!kind.isEmpty() && kind.toInt() >= 0 && kind.toInt() < ThemeTextBoxes)
            m_theme[size_t(kind.toInt())] = box;
        else if (!box.name.isEmpty())
            m_user.push_back(box);
    }
    for (int kind = 0; kind < ThemeTextBoxes; ++kind) {
        // These are the kinds that save left out because nobody had changed them.
        if (!m_theme[size_t(kind)].shape)
            m_theme[size_t(kind)] = makeBuiltIn(kind);
    }
}

bool TextBoxDataMgr::isReadOnly()
{
    load();
    return m_isReadOnly;
}

HRESULT TextBoxDataMgr::save()
{
    load();
    if (m_isReadOnly)
        return E_ACCESSDENIED;
    ShapePointers shapes;
    for (const std::vector<Box> *boxes : { &m_theme, &m_user }) {
        for (const Box &box : *boxes) {
            // Built-in boxes aren't written but made anew by load, so a change in makeBuiltIn also
            // reaches people who have a file already.
            if (!box.isBuiltIn)
                shapes.push_back(box.shape);
        }
    }
    const QByteArray package = shapes.empty() ? QByteArray() : packageOf(shapes);
    // No boxes at all make an empty file, which is fine. Empty bytes for a list with boxes mean
    // that the export failed, and then the old file must stay.
    if (!shapes.empty() && package.isEmpty())
        return E_FAIL;
    NewFile file(m_file);
    HRESULT hr = file.begin();
    if (SUCCEEDED(hr))
        hr = file.write(package);
    if (SUCCEEDED(hr))
        hr = file.prepare();
    return SUCCEEDED(hr) ? file.place() : hr;
}

AbstractShape *TextBoxDataMgr::copyTo(VynShapeTree *page, AbstractShape *box)
{
    const WholeLinks links(getSlideBase(page)->getPresentation(), placeOf(getSlideBase(box)->getPresentation()));
    const ShapePointers copies = unpack(packageOf({ box }), page);
    links.apply();
    if (copies.size() != 1)
        return nullptr;
    // The tags mean something in the store alone, so the copy in somebody's presentation goes
    // without them.
    setTag(copies.front(), kName, {});
    setTag(copies.front(), kKind, {});
    return copies.front();
}

// --------------------------------------------------------------------------------------------------------------- kinds

TextBoxDataMgr::Box TextBoxDataMgr::makeBuiltIn(int kind)
{
    constexpr struct {
        int size; ///< twips
        int spacing; ///< 1/100 point
        bool bold;
    } looks[] = { { 960, 400, true }, { 480, 200, false }, { 360, 0, false } };
    // Kind 4 takes look 4 % 3 = 1, which is 480 twips or 24 points, and is vertical because 4 >=
    // 3.
    const auto &look = looks[kind % Vertical];
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(m_page->createDynamicShapeFactory());
    AbstractShape *shape = factory->createTextBox(drawing::ShapeRect, true, kind >= Vertical);
    auto *frame = static_cast<VynTextFrame *>(shape->textFrame());
    frame->setAutoFit(drawing::TextAutoFit::ShapeToText);
    frame->setTextBoxType(TextBoxType(kind % Vertical));
    if (kind >= Vertical)
        frame->setVerticalType(drawing::TextVerticalType::EastAsian);
    // The box has no words yet, so the range covers just the mark that ends the text. Words typed
    // later take their look from it.
    const TxBeanGCPRange mark { 0, 1 };
    AbstractTextStream *text = frame->ensureTextStream();
    tv_stdptr<IKTextFont> font;
    if (SUCCEEDED(text->GetTextFonts(&mark, 1, font.put()))) {
        font->SetName(u"Arial", IKTextFont::Latin);
        font->SetName(u"微软雅黑", IKTextFont::Asian);
        font->SetSize(look.size);
        if (look.spacing)
            font->SetSpacing(float(look.spacing));
        if (look.bold)
            font->SetBold(1);
        text->SetTextFont(&mark, 1, font.get(), TxMerge, 0, 0, nullptr);
    }
    return { {}, kind, true, shape };
}

// The shape stays on the hidden page and belongs to it. Don't hold on to the pointer when the kind
// is reset or replaced, as the old shape is then removed.
AbstractShape *TextBoxDataMgr::getThemeTextBox(int kind)
{
    load();
    return kind >= 0 && kind < ThemeTextBoxes ? m_theme[size_t(kind)].shape : nullptr;
}

void TextBoxDataMgr::drop(const Box &box)
{
    if (box.shape)
        box.shape->getParent()->removeChild(box.shape);
}

void TextBoxDataMgr::replace(int kind, Box box)
{
    drop(m_theme[size_t(kind)]);
    m_theme[size_t(kind)] = std::move(box);
}

HRESULT TextBoxDataMgr::resetThemeTextBox(int kind)
{
    // This loads the boxes as well as checking the range, so m_theme is filled when replace runs.
    if (!getThemeTextBox(kind))
        return E_INVALIDARG;
    replace(kind, makeBuiltIn(kind));
    return S_OK;
}

HRESULT TextBoxDataMgr::useUserTextBoxAsTheme(int index)
{
    AbstractShape *own = getUserTextBox(index);
    Box box = own ? copyOf(own) : Box();
    // Nothing has been replaced at this point, so the kind keeps its former box when the copy
    // fails.
    if (!box.shape)
        return own ? E_FAIL : E_INVALIDARG;
    const int kind = textBoxKindOf(own);
    // The copy brought the name tag of the kept box along. With the kind tag in its place, load
    // will put it among the boxes for kinds. The kept box itself stays in its list.
    setTag(box.shape, kName, {});
    setTag(box.shape, kKind, QString::number(kind));
    box.kind = kind;
    replace(kind, std::move(box));
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------- kept by people

int TextBoxDataMgr::userTextBoxCount()
{
    load();
    return int(m_user.size());
}

AbstractShape *TextBoxDataMgr::getUserTextBox(int index)
{
    return index >= 0 && index < userTextBoxCount() ? m_user[size_t(index)].shape : nullptr;
}

QString TextBoxDataMgr::userTextBoxName(int index)
{
    return index >= 0 && index < userTextBoxCount() ? m_user[size_t(index)].name : QString();
}

QString TextBoxDataMgr::nextUserTextBoxName()
{
    // With Custom1, Mine and Custom3 kept, number 1 is taken and 2 is free, so Custom2 comes back.
    // Fewer than 99 boxes can't take all 99 names, so the result is empty only when the list is
    // full.
    for (int number = 1; number <= MostUserTextBoxes && userTextBoxCount() < MostUserTextBoxes; ++number) {
        const QString name = NamedText("Custom%d").text().replace(QLatin1String("%d"), QString::number(number));
        if (std::none_of(m_user.begin(), m_user.end(), [&](const Box &box) { return box.name == name; }))
            return name;
    }
    return {};
}

TextBoxDataMgr::Box TextBoxDataMgr::copyOf(AbstractShape *shape)
{
    const ShapePointers copies = unpack(withOwnLook(packageOf({ shape })), m_page);
    if (copies.size() != 1)
        return {};
    if (VynIndividualShape *placeholder = asPlaceholder(copies.front()))
        releasePlaceholder(placeholder);
    return { {}, -1, false, copies.front() };
}

HRESULT TextBoxDataMgr::addUserTextBoxFromShape(const QString &name, AbstractShape *shape)
{
    // userTextBoxCount also loads the list that the next check goes through.
    if (name.isEmpty() || !shape || !shape->textFrame() || userTextBoxCount() >= MostUserTextBoxes)
        return E_NOINTERFACE;
    if (std::any_of(m_user.begin(), m_user.end(), [&](const Box &box) { return box.name == name; }))
        return E_INVALIDARG;
    Box box = copyOf(shape);
    auto *frame = box.shape ? dynamic_cast<VynTextFrame *>(box.shape->makeTextFrame()) : nullptr;
    AbstractTextStream *text = frame ? frame->ensureTextStream() : nullptr;
    if (!text)
        return E_FAIL;
    // Asked of the original, since copyOf has released the copy from its placeholder.
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    const PlaceholderType type = placeholder ? placeholder->placeholderType() : PlaceholderBody;
    // A placeholder's type decides, and what is neither title nor subtitle becomes Body. An
    // ordinary text box keeps the type it has.
    if (placeholder || frame->textBoxType() == TextBoxType::None)
        frame->setTextBoxType(isTitleType(type) ? TextBoxType::Title
                : type == PlaceholderSubtitle   ? TextBoxType::Subtitle
                                                : TextBoxType::Body);
    // The first letter says how it looks.
    zav::KPropertyBagRef look;
    text->GetCurChpx(0, look.put(), nullptr);
    // A stranger's link would come with all text boxes that people make from it, and screen readers would speak his words.
    look.remove(Chp::Actions);
    const TxBeanGCPRange all { 0, text->GetLength() };
    text->DeleteText(&all, 1, 1, 0);
    // With the words gone, the mark at position 0 is all that can carry the look. It was read
    // before the deletion for that reason.
    text->SetTextProp({ 0, 1 }, look.get(), TxReplace, 0, 0, nullptr);
    // This is the click on the shape as a whole. The links within the words are gone already.
    if (IKPresClientData *actions = presClientData(m_store->document(), box.shape))
        actions->setActionSettings(nullptr);
    box.shape->setTitle({});
    box.shape->setDescription({});
    box.shape->setNameValue({});
    // Read before setTags(nullptr) wipes it and set again afterwards. The name must be tagged
    // after the wipe too, or load would not know the box as a kept one.
    const TextBoxType kind = frame->textBoxType(); // a tag, too
    box.shape->setTags(nullptr);
    frame->setTextBoxType(kind);
    box.shape->setRawParts(withoutRemarks(box.shape->rawParts()));
    dropWebPictures(m_store->document());
    setTag(box.shape, kName, name);
    box.name = name;
    m_user.push_back(std::move(box));
    return S_OK;
}

HRESULT TextBoxDataMgr::removeUserTextBox(int index)
{
    if (!getUserTextBox(index))
        return E_ACCESSDENIED;
    drop(m_user[size_t(index)]);
    // Later boxes move down by one, so an index from before the call may now mean another box.
    m_user.erase(m_user.begin() + index);
    return S_OK;
}
