/*
 * Paints ready-made slides in the design that a new slide would take, and keeps the pictures by
 * the name of the preset. A request is answered at once, with the shipped picture if need be, and
 * the name joins a queue. The event loop then works off one name at a time, and painted() tells
 * galleries to ask again. followDesign has to run before pictures are requested, or they may still
 * show the former design.
 */
#include "vyn/ui/galleries/design/preset_pictures.h"

#include "vyn/application/designs/apply_design.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/layouts/layout_thumbnails.h"
#include "vyn/model/layouts/preset_layouts.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/ui/galleries/design/slide_pictures.h"
#include "vyn/view/images/file_pictures.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QCryptographicHash>
#include <QTimer>

PresetPictures *PresetPictures::instance()
{
    static PresetPictures all;
    return &all;
}

IMaster *PresetPictures::designOfNewSlides()
{
    IPresentation *presentation = selection::presentation();
    if (!presentation)
        return nullptr;
    // For position 3 this is the slide at index 2. At position 0, or when that slide yields no
    // master, the first master is taken.
    const int before = getNewSlideInsertPos();
    IMaster *own = before > 0 ? masterOf(presentation->slides()->item(before - 1)) : nullptr;
    return own ? own : presentation->designs()->masterItem(0);
}

void PresetPictures::followDesign()
{
    IMaster *design = designOfNewSlides();
    if (!design || !design->followLayoutCount())
        return;
    constexpr int Side = 64; // shows ornaments, colours and the font
    // Designs are compared by their look, not by their address: new colours in the same master
    // make the pictures outdated, while another master with an equal sample keeps them.
    const QImage sample = designSample(design->followLayout(0), { Side, Side });
    const QByteArray look = QCryptographicHash::hash(
        QByteArray::fromRawData(reinterpret_cast<const char *>(sample.constBits()), int(sample.sizeInBytes())), QCryptographicHash::Md5);
    if (look == m_design)
        return;
    m_design = look;
    m_pictures.clear();
    m_wanted.clear();
}

QPixmap PresetPictures::pictureOf(const QString &preset)
{
    const auto known = m_pictures.constFind(preset);
    if (known == m_pictures.constEnd()) {
        // The null entry marks the preset as queued, so that further requests don't append it
        // again. A preset that can't be read or painted keeps it, and with it the shipped picture.
        m_pictures.insert(preset, {});
        m_wanted.append(preset);
        // Only the first name starts the timer; paintNext goes on by itself while names are left.
        if (m_wanted.size() == 1)
            QTimer::singleShot(0, this, &PresetPictures::paintNext);
    } else if (!known->isNull()) {
        return *known;
    }
    return KFilePicCache::GetShareInstance().GetPic(KPresetCustomLayoutHelper::getLayoutInfo(preset).thumbPath);
}

/// One after the other, so that people can go on meanwhile.
void PresetPictures::paintNext()
{
    IMaster *design = designOfNewSlides();
    if (m_wanted.isEmpty() || !design)
        return m_wanted.clear();
    const QString preset = m_wanted.takeFirst();
    // Holds the document that the slide belongs to, so it has to last until the picture is
    // painted.
    OpenFreePresentationFileHelper file;
    ISlide *slide = SUCCEEDED(file.read(KPresetCustomLayoutHelper::getLayoutInfo(preset).templatePath, nullptr))
        ? file.document()->slides()->item(0) : nullptr;
    if (slide && SUCCEEDED(applyDesign(file.document(), design, { DesignUse::Given, 0 }, { slide }))) {
        constexpr int Width = 480;
        m_pictures.insert(preset, QPixmap::fromImage(paintSlide(slide, { Width, Width * 9 / 16 })));
        Q_EMIT painted();
    }
    if (!m_wanted.isEmpty())
        QTimer::singleShot(0, this, &PresetPictures::paintNext);
}
