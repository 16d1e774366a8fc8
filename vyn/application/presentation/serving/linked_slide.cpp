/*
 * Draws a slide of a presentation as the picture that a link shows. GetData() asks three sources
 * in turn: the presentation open in this process, one open in another process, and last the file,
 * read into a scratch document. The open ones come first because they hold changes that the file
 * lacks.
 */
#include "vyn/application/presentation/serving/linked_slide.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/layer/document_rights.h"
#include "core/layer/paint_turn.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/presentation/serving/other_copy.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QFileInfo>
#include <QImage>

static HRESULT pictureOfSlide(IPresentation *presentation, const Asker &owner, int number, QImage *picture)
{
    constexpr double Part = 0.5;
    ISlide *slide = number ? slideOfNumber(presentation, number) : presentation->slides()->item(0);
    // Without a number, a missing slide means that the presentation has none at all, which is no
    // fault of the link.
    if (!slide)
        return number ? LinkedPartMissing : E_FAIL;
    const drawing::WrittenForOthers kept(agreedFiles(owner));
    const KDrawUtil4IO drawing(slide);
    // A slide 14400 twips wide is 10 inches; half of that at 192 dots per inch gives 960 pixels.
    // The density set below makes those 960 pixels measure 5 inches again.
    const QSize size = (drawing.size() * Part / TwipsPerInch * LinkedSlideDpi).toSize();
    PaintTurn(PaintTurn::Endless, PaintTurn::TimeAtOnce).run([&] { *picture = drawing.image(size); }); // people wait for it
    picture->setDotsPerMeterX(qRound(LinkedSlideDpi / MetersPerInch));
    picture->setDotsPerMeterY(qRound(LinkedSlideDpi / MetersPerInch));
    return S_OK;
}

HRESULT pictureOfSlide(const QString &path, int number, QImage *picture)
{
    OpenFreePresentationFileHelper file;
    const HRESULT hr = file.read(path, nullptr);
    if (FAILED(hr))
        return hr;
    const Asker owner = Asker::ofFile(path);
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    // Has to precede the drawing, which may need the linked files. Without a data manager the
    // slide is drawn all the same.
    if (SUCCEEDED(file.document()->getDrawingDataManager(data.put()))) {
        drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
        places.set(QFileInfo(path).absolutePath());
        places.learn(Gate::linksOf(owner));
    }
    return pictureOfSlide(file.document(), owner, number, picture);
}

// toInt() gives 0 for an empty item and for one that is no number, so both lead to the first
// slide.
KVynOleItemObject::KVynOleItemObject(const QString &path, const QString &item)
    : m_path(path)
    , m_number(item.toInt())
{
}

HRESULT KVynOleItemObject::GetData(QImage *picture) const
{
    if (KVPresentation *open = KVApplication::getInstance()->presentations()->findByPath(m_path))
        return mayDo(open, RightCopy) ? pictureOfSlide(open->coreDocument(), Asker::of(open), m_number, picture) : E_ACCESSDENIED;
    const HRESULT elsewhere = OtherCopy(m_path).pictureOf(m_number, picture);
    // A missing slide is a final answer too: the older state in the file must not stand in for it.
    // Other failures lead on to the file.
    if (elsewhere == S_OK || elsewhere == LinkedPartMissing)
        return elsewhere;
    return pictureOfSlide(m_path, m_number, picture);
}

bool KVynOleItemObject::showElsewhere() const
{
    return !KVApplication::getInstance()->presentations()->findByPath(m_path) && OtherCopy(m_path).show(m_number);
}
