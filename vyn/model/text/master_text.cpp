/*
 * Lets the formats of placeholder texts on masters and layouts go to the styles of their levels
 * instead of to single runs. Requests for fonts, paragraphs and lists first ask isOrdinary: if it
 * says yes, the base class handles them as in other texts; if not, they get objects for levels or
 * write to the sheet from getLevelStyleSheet. Layout texts have a sheet of their own, while master
 * texts use that of the master. Layout streams also keep track of whether their prompt is one of
 * the built-in ones.
 */
#include "vyn/model/text/master_text.h"

#include "core/layer/layer_types.h"
#include "core/text/text_range.h"
#include "core/text/text_styles.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/master_text_styles.h"

using zav::KPropertyBagRef;

template <class Stream>
static KTextStreamBase *createStream(IKDataLayer *layer, TextStyleType type)
{
    // Stays null when createAtom fails, and the frame then gets null for its stream.
    Stream *stream = nullptr;
    if (SUCCEEDED(zav::createAtom(layer, &stream)))
        stream->setTextHeader(type);
    return stream;
}

KTextStreamBase *VynLayoutTextFrame::createTextStream(IKDataLayer *layer)
{
    return createStream<KVynLayoutTextStream>(layer, getTxStylesType());
}

KTextStreamBase *VynMasterTextFrame::createTextStream(IKDataLayer *layer)
{
    return createStream<KVynMasterTextStream>(layer, getTxStylesType());
}

// -------------------------------------------------------------------------------------------------------------- levels

bool KVynTextStreamMasterBase::isHeaderFooterPlaceholder() const
{
    const auto *frame = dynamic_cast<const VynPlaceholderTextFrame *>(m_frame);
    return frame && isHeaderFooterType(frame->placeholderType());
}

// True when formats belong to the text itself: in raw editing, outside a page or a placeholder,
// and on the handout master. In a header or footer it depends on notAll: formats for a piece of it
// are ordinary, those for the whole go to the levels.
bool KVynTextStreamMasterBase::isOrdinary(bool notAll) const
{
    ISlideBase *page = slide();
    const auto *frame = dynamic_cast<const VynPlaceholderTextFrame *>(m_frame);
    return m_rawEdit || !page || !frame || !frame->isPlaceHolder() || (notAll && isHeaderFooterPlaceholder())
        || page->getSlideLayer()->getLayerType() == LayerType::HandoutMaster;
}

std::set<int> KVynTextStreamMasterBase::levelsIn(const TxBeanGCPRange &range)
{
    // The map's keys come out sorted and once each, however many paragraphs share a level.
    QMap<int, bool> found;
    _GetParasOutline(range, found);
    const QList<int> levels = found.keys();
    return { levels.begin(), levels.end() };
}

zav::KStyleSheet *KVynTextStreamMasterBase::ownStyleSheet()
{
    return _GetSelfTextStyleSheet();
}

zav::KStyleSheet *KVynTextStreamMasterBase::getLevelStyleSheet()
{
    // The sheet is made at the first need, so a caller that merely wants to look has to use
    // ownStyleSheet.
    if (!_GetSelfTextStyleSheet())
        CreateTextBoxStyles(_zav_GetDataLayer(this), 0);
    return _GetSelfTextStyleSheet();
}

zav::KStyleSheet *KVynMasterTextStream::getLevelStyleSheet()
{
    // Headers and footers get a sheet of their own as in the base class. Other placeholders take
    // the sheet that the frame knows for its master, and if there is none, the one for their type
    // in the slide master's styles, made when missing. The result can be null, which callers have
    // to expect.
    const auto *frame = dynamic_cast<const VynPlaceholderTextFrame *>(m_frame);
    if (!frame || isHeaderFooterPlaceholder())
        return KVynTextStreamMasterBase::getLevelStyleSheet();
    if (zav::KStyleSheet *sheet = frame->getMasterStyleSheet())
        return sheet;
    auto *styles = dynamic_cast<KTextInShapeStyles *>(frame->getSldMasterTxStyles());
    return styles ? styles->ensureSheet(frame->getTxStylesType()) : nullptr;
}

// ------------------------------------------------------------------------------------------------------------- formats

HRESULT KVynTextStreamMasterBase::GetTextFonts(const TxBeanGCPRange *range, int flag, IKTextFont **out)
{
    if (!range || !out)
        return E_INVALIDARG;
    // A flag other than 0 goes straight to the base class. A range short of the whole text counts
    // as notAll, which matters for headers and footers.
    return flag || isOrdinary(!txIsAll(this, *range)) ? KVynPlaceholderTextStream::GetTextFonts(range, flag, out) : fontOfLevels(*range, out);
}

HRESULT KVynTextStreamMasterBase::fontOfLevels(const TxBeanGCPRange &range, IKTextFont **out)
{
    *out = nullptr;
    // The new object starts with the formats of the run where the range begins, even if later runs
    // look different. *out is already null, so a failure leaves no old pointer with the caller.
    zbase::tv_stdptr<KTextFontBase> first;
    const HRESULT hr = GetCurTextFont(LocateSpanGCP(range.start), first.put(), nullptr);
    if (FAILED(hr))
        return hr;
    auto *font = zbase::KComObject<KVynTextFontStyle>::create(this, range);
    font->SetProperty(first->GetProperty());
    font->SetFontTable(first->fontTable());
    font->SetTheme(first->theme());
    font->SetStyleList(first->styleList());
    font->SetGlobalLCID(first->globalLCID());
    font->Init(_zav_GetDataLayer(this), m_frame);
    font->SetGCPRange(range);
    *out = font;
    return S_OK;
}

HRESULT KVynTextStreamMasterBase::GetTextParas(const TxBeanGCPRange *range, int flag, IKTextPara **out)
{
    if (!range || !out)
        return E_INVALIDARG;
    return flag || isOrdinary(!txIsAll(this, *range)) ? KVynPlaceholderTextStream::GetTextParas(range, flag, out) : paraOfLevels(*range, out);
}

HRESULT KVynTextStreamMasterBase::paraOfLevels(const TxBeanGCPRange &range, IKTextPara **out)
{
    *out = nullptr;
    // As with fonts, the paragraph at the start of the range speaks for all of it.
    zbase::tv_stdptr<KTextParaBase> first;
    const HRESULT hr = GetCurTextPara(LocateParaGCP(range.start), first.put(), nullptr);
    if (FAILED(hr))
        return hr;
    auto *para = zbase::KComObject<KVynTextParaStyle>::create(this, range);
    para->SetProperty(first->GetProperty());
    para->SetFontTable(first->fontTable());
    para->SetStyleList(first->styleList());
    *out = para;
    return S_OK;
}

HRESULT KVynTextStreamMasterBase::GetTextFontByIndex(int span, int notAll, IKTextFont **out, TxBeanGCPRange *range)
{
    TxBeanGCPRange run;
    const HRESULT hr = GetCurChpx(span, nullptr, &run);
    // The range is filled in before out is looked at, so a caller can pass null for out to learn
    // just where the run lies.
    if (range)
        *range = run;
    if (FAILED(hr) || !out)
        return hr;
    return isOrdinary(notAll) ? KVynPlaceholderTextStream::GetTextFontByIndex(span, notAll, out, range)
                              : fontOfLevels(run, out);
}

HRESULT KVynTextStreamMasterBase::GetTextParaByIndex(int para, int notAll, IKTextPara **out, TxBeanGCPRange *range)
{
    TxBeanGCPRange where;
    const HRESULT hr = GetCurPapx(para, nullptr, &where, 0);
    if (range)
        *range = where;
    if (FAILED(hr) || !out)
        return hr;
    return isOrdinary(notAll) ? KVynPlaceholderTextStream::GetTextParaByIndex(para, notAll, out, range)
                              : paraOfLevels(where, out);
}

// --------------------------------------------------------------------------------------------------------------- lists

HRESULT KVynTextStreamMasterBase::SetAutonum(int pos, int style, int start, int listMode, int notAll, int *newNumber,
    int *second)
{
    if (isOrdinary(notAll))
        return KVynPlaceholderTextStream::SetAutonum(pos, style, start, listMode, notAll, newNumber, second);
    zav::KStyleSheet *sheet = getLevelStyleSheet();
    // An empty range at pos asks for the level of the paragraph there. Without a sheet or a level
    // nothing is written, and S_FALSE tells so.
    const std::set<int> levels = levelsIn({ pos, 0 });
    if (!sheet || levels.empty())
        return S_FALSE;
    const int level = *levels.begin();
    // The range is empty because no characters change, only a level. It is announced all the same,
    // before the sheet is written.
    OnBeforeDataChange(0, 0, 2);
    zav::KStyle *para = sheet->ensureLevel(level, true);
    // The -1 stands where SetImageHandle puts its picture. For a paragraph on level 2, style and
    // start go to level 2 of the sheet, and newNumber gets 2 instead of the number of a list.
    para->setList({ style, start, -1 });
    para->setProperty(Pap::ListType, TxNumberList);
    OnAfterDataChange(0, 0, 2, 0, nullptr);
    if (newNumber)
        *newNumber = level;
    if (second)
        *second = 1;
    return S_OK;
}

HRESULT KVynTextStreamMasterBase::SetImageHandle(int level, int picture, int *index)
{
    // Asks with false, so a header or footer goes by its levels here. Without a sheet the base
    // class takes over, as it does for ordinary text.
    zav::KStyleSheet *sheet = isOrdinary(false) ? nullptr : getLevelStyleSheet();
    if (!sheet)
        return KVynPlaceholderTextStream::SetImageHandle(level, picture, index);
    OnBeforeDataChange(0, 0, 2);
    // The level is brought into the range that sheets have, so -1 writes to level 0.
    sheet->ensureLevel(qBound(0, level, TxMaxLevel), true)->setList({ 3, 1, picture });
    if (index)
        *index = level;
    return OnAfterDataChange(0, 0, 2, 0, nullptr);
}

// ------------------------------------------------------------------------------------------------------------- prompts

/// Prompts that layouts come with, in the languages that files are made in. Any other text is the layout's own.
static bool isBuiltInPrompt(PlaceholderType type, const QString &text)
{
    static const QStringList titles { QStringLiteral("Click to edit Master title style"),
        QStringLiteral("单击此处编辑母版标题样式"), QStringLiteral("マスタ タイトルの書式設定"),
        QStringLiteral("マスター タイトルの書式設定"), QStringLiteral("按一下以編輯母片標題樣式"),
        QStringLiteral("Titelmasterformat durch Klicken bearbeiten"), QStringLiteral("Образец заголовка"),
        QStringLiteral("Haga clic para modificar el estilo de título del patrón"),
        QStringLiteral("Modifiez le style du titre"), QStringLiteral("Clique para editar o estilo"),
        QStringLiteral("Clique para editar o título mestre") };
    static const QStringList subtitles { QStringLiteral("Click to edit Master subtitle style"),
        QStringLiteral("单击此处编辑母版副标题样式"), QStringLiteral("マスタ サブタイトルの書式設定"),
        QStringLiteral("マスター サブタイトルの書式設定"), QStringLiteral("按一下以編輯母片副標題樣式"),
        QStringLiteral("Formatvorlage des Untertitelmasters durch Klicken bearbeiten"),
        QStringLiteral("Образец подзаголовка"),
        QStringLiteral("Haga clic para editar el estilo de subtítulo del patrón"),
        QStringLiteral("Modifier le style des sous-titres du masque"),
        QStringLiteral("Clique para editar o estilo do subtítulo do Modelo Global"),
        QStringLiteral("Clique para editar o estilo do subtítulo Mestre") };
    static const QStringList bodies { QStringLiteral("Click to edit Master text styles"),
        QStringLiteral("Edit Master text styles"), QStringLiteral("单击此处编辑母版文本样式"),
        QStringLiteral("マスタ テキストの書式設定"), QStringLiteral("マスター テキストの書式設定"),
        QStringLiteral("按一下以編輯母片文字樣式"), QStringLiteral("Formatvorlagen des Textmasters bearbeiten"),
        QStringLiteral("Образец текста"), QStringLiteral("Editar el estilo de texto del patrón"),
        QStringLiteral("Modifier les styles du texte du masque"),
        QStringLiteral("Editar os estilos de texto do Modelo Global"),
        QStringLiteral("Editar estilos de texto Mestre") };
    static const QStringList pictures { QStringLiteral("Click icon to add picture"), QStringLiteral("单击图标添加图片"),
        QStringLiteral("クリックして画像を追加"), QStringLiteral("按一下圖示以新增圖片"),
        QStringLiteral("Bild durch Klicken auf Symbol hinzufügen"), QStringLiteral("Вставка рисунка"),
        QStringLiteral("Haga clic en el icono para agregar una imagen"),
        QStringLiteral("Cliquez sur l'icône pour ajouter une image"),
        QStringLiteral("Clique no ícone para adicionar uma imagem") };
    // Texts must match exactly; one more space makes a prompt the layout's own. Types not named
    // here are compared with the subtitles, so a body prompt in such a placeholder counts as
    // custom.
    switch (type) {
    case PlaceholderTitle:
    case PlaceholderCenterTitle:
        return titles.contains(text);
    case PlaceholderBody:
    case PlaceholderObject:
        return bodies.contains(text);
    case PlaceholderPicture:
        return pictures.contains(text);
    default:
        return subtitles.contains(text);
    }
}

void KVynLayoutTextStream::updateCustomPrompt()
{
    // Headers, footers and slide images are left out, as are shapes that are no placeholders, so
    // their flag stays as it is.
    auto *shape = m_frame ? dynamic_cast<VynIndividualShape *>(m_frame->getParent()) : nullptr;
    if (!shape || !shape->isPlaceholder() || isHeaderFooterPlaceholder()
        || shape->placeholderType() == PlaceholderSlideImage)
        return;
    // The first paragraph decides alone; a body prompt with more paragraphs for deeper levels
    // still counts as built in. Without a paragraph mark indexOf gives -1, and left(-1) returns
    // the whole text.
    const QString first = GetTextBuffer().left(GetTextBuffer().indexOf(QChar(TxParagraphMark)));
    const bool custom = !isBuiltInPrompt(shape->placeholderType(), first);
    // Written only when it differs, so that typing on in a custom prompt doesn't set the shape's
    // property with each letter.
    if (custom != shape->placeholderValue().hasCustomPrompt())
        shape->setPlaceholderCustomPrompt(custom);
}

HRESULT KVynLayoutTextStream::_OnDataInserted(int pos, int n, int flag)
{
    // Asked after insertions and deletions alike, so the flag also goes back when a built-in
    // prompt is restored.
    updateCustomPrompt();
    return KVynTextStreamMasterBase::_OnDataInserted(pos, n, flag);
}

HRESULT KVynLayoutTextStream::_OnDataDeleted(int pos, int n, int flag)
{
    updateCustomPrompt();
    return KVynTextStreamMasterBase::_OnDataDeleted(pos, n, flag);
}
