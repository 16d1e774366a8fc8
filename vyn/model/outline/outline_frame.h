#pragma once
#include "vyn/model/outline/outline_stream.h"
#include "vyn/model/text/text_frame.h"

/// The frame of the outline's text. It stands in no tree: nothing saves, counts or undoes it, and what others ask their
/// parents it answers for the document. Whoever shows an outline has one of its own.
class VynOutlineTextFrame : public VynTextFrame {
public:
    /// With a reference for the caller. The presentation outlives it.
    static VynOutlineTextFrame *create(IPresentation *presentation);

    KVynOutlineTextStream *outline() const { return static_cast<KVynOutlineTextStream *>(m_stream); }
    AbstractTextStream *ensureTextStream() override { return m_stream; }
    bool isInUse() const override { return true; }
    int getModelType() const override;
    AbstractGlobalData *getGlobalData() override;
    /// With the fonts of the presentation, in which bullets are signs.
    IKTextEnv *getTextEnv() const override;
    /// Visuals and controls hear it; there is nobody above.
    void notifyModelChanged(unsigned hint) override;
    void notifyModelChanging(unsigned) override { }
    /// That of its pane.
    AbstractContext *getActiveContext() override;
    /// Whoever listens to the selection of the window hears of the caret here, too.
    void onSelectionChange(AbstractSelection *selection, int event, AbstractModel *model) override;
    IKOMathSettings *getOMathSettings() override;

private:
    explicit VynOutlineTextFrame(IPresentation *presentation);
    ~VynOutlineTextFrame() override;

    IPresentation *const m_presentation;
    zbase::tv_stdptr<IKTextEnv> m_textEnv;
};
