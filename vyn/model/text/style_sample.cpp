/*
 * Builds an empty text frame that borrows its look from one level of a master's styles. create()
 * ties the frame to the master's shape tree, gives it a stream and sets the paragraph level. After
 * that the stream asks the frame for its style sheet, and sheet() looks it up anew at each call,
 * so nothing is cached here. Change notices go on to the shape tree.
 */
#include "vyn/model/text/style_sample.h"

#include "core/layer/tree_edit.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/text/master_text.h"

namespace {

class SampleStream : public KVynTextStreamMasterBase {
public:
    HRESULT Clone(IUnknown *, ITextStream **) override { return E_NOTIMPL; }
    // The cast holds because create() is the only maker of this stream and hands it to a
    // VynStyleSample.
    zav::KStyleSheet *getLevelStyleSheet() override { return static_cast<VynStyleSample *>(m_frame)->sheet(); }

protected:
    bool isOrdinary(bool) const override { return false; }
};

}

VynStyleSample::VynStyleSample(AbstractModel *place, TextStyleType type)
    : m_place(place)
    , m_type(type)
{
    KTreeEdit::lend(this, place);
}

VynStyleSample::~VynStyleSample()
{
    // Undoes the constructor's call while m_place still holds its reference; members are released
    // only after this body.
    KTreeEdit::lend(this, nullptr);
}

ObjectRef<VynStyleSample> VynStyleSample::create(ISlideBase *master, TextStyleType type, int level)
{
    ObjectRef<VynStyleSample> sample(new VynStyleSample(master->getShapeTree(), type));
    sample->decRef(); // the caller's is the only one
    SampleStream *stream = nullptr;
    zav::createAtom<SampleStream>(static_cast<IKDataLayer *>(nullptr), &stream); // no store: undo needn't know it
    sample->setTextStream(stream);
    zav::KPropertyBagRef para(getDefaultParaPropTable());
    para.set(Pap::Level, ZVALUE(level));
    stream->SetParaProp({ 0, 1 }, para.get(), TxMerge, 0, 0);
    return sample;
}

zav::KStyleSheet *VynStyleSample::sheet() const
{
    ISlideBase *master = getSlideBase();
    if (!master)
        return nullptr;
    // Stays null for every type but TextTypeOther, and then the master's own styles serve. They
    // also serve if the presentation has none to give.
    zbase::tv_stdptr<IKTextInShapeStyles> ofAll;
    if (m_type == TextTypeOther)
        master->getPresentation()->getDefaultTextStyles(ofAll.put());
    auto *styles = dynamic_cast<KTextInShapeStyles *>(ofAll ? ofAll.get() : master->getMasterDataLink());
    return styles ? styles->ensureSheet(m_type) : nullptr;
}

QList<zav::KStyleSheet *> VynStyleSample::getTextStyleSheets()
{
    zav::KStyleSheet *own = sheet();
    return own ? QList<zav::KStyleSheet *> { own } : QList<zav::KStyleSheet *>();
}

void VynStyleSample::notifyModelChanging(unsigned hint)
{
    m_place->notifyModelChanging(hint);
}

void VynStyleSample::notifyModelChanged(unsigned hint)
{
    m_place->notifyModelChanged(hint);
}
