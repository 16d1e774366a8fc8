/*
 * Builds a small presentation on a data layer of its own, so that tests can add masters, layouts,
 * slides, text and pictures in a line each. The constructor joins layer, transaction tool,
 * document and notifier in that order. The add methods follow the order of the model: a layout
 * needs a master, and a slide needs a layout. They drop their own reference on return, so the
 * pointers they give are borrowed from the document.
 */
#pragma once
// A presentation with an undo history, for tests.
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/layer/history_for_tests.h"
#include "core/store/data_layer.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

/// A blue picture of the shape's document.
inline drawing::Fill bluePicture(const drawing::AbstractShape *shape, const QSize &size = { 4, 2 })
{
    // Width and height differ by default, 4 by 2.
    QImage image(size, QImage::Format_RGB32);
    image.fill(Qt::blue);
    drawing::BlipAtomPtr atom;
    // The picture goes through the store reached from the shape, and the fill then refers to that
    // stored picture.
    drawing::pictureStoreOf(shape)->createFromImage(BlipPng, image, atom.put());
    drawing::Fill fill(drawing::FillPicture);
    fill.setStretched(true);
    fill.setBlip(drawing::Blip(atom.get()));
    return fill;
}

/// The words come first in the shape's text.
inline void say(drawing::AbstractShape *shape, const QString &words)
{
    // Inserting at position 0 pushes text that is already there behind the words; the length
    // counts UTF-16 units, not characters.
    shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, reinterpret_cast<const WCHAR *>(words.utf16()), words.size(), nullptr, 0);
}

class TestPresentation {
public:
    TestPresentation()
    {
        zbase::tv_stdptr<IKDataLayer> layer;
        _zav_CreateDataLayer(layer.put());
        _zav_CreateTransactionToolEx(tool.put(), layer.get(), nullptr, &m_notify);
        KPresentation::create(layer.get(), document.put());
        // The tool already has the notifier's address, but the document can be entered only once
        // it exists.
        m_notify.document = document.get();
    }
    // Runs while the tool, the document and the notifier are all still alive, since members are
    // destroyed only after this body.
    ~TestPresentation() { document->terminate(); }

    KPresentation *operator->() const { return document.get(); }

    IMaster *addMaster(int index = -1)
    {
        zbase::tv_stdptr<IMaster> master;
        document->designs()->add(index, master.put());
        return master.get();
    }
    ISlideLayout *addLayout(IMaster *master, int index = -1)
    {
        zbase::tv_stdptr<ISlideLayout> layout;
        document->slideLayouts()->insert(index, master, layout.put());
        return layout.get();
    }
    ISlide *addSlide(ISlideBase *layout, int index = -1, int inheritDesign = 0)
    {
        int id = 0;
        // The collection takes the layout by its id, not by pointer, so the id is fetched first.
        layout->getSlideId(&id);
        zbase::tv_stdptr<ISlide> slide;
        document->slides()->insert(index, id, slide.put(), inheritDesign);
        return slide.get();
    }

    zbase::tv_stdptr<IKTransactionTool> tool;
    zbase::tv_stdptr<KPresentation> document;

private:
    TestNotify m_notify;
};
