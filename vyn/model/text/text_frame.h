#pragma once
#include "core/text/text_frame.h"

#include <atomic>

class KTextStreamBase;
struct IEffectTextNotify;
struct ISlideBase;

/// The text frame of a shape on a slide, notes page, layout or master. Placeholders, table cells and the outline derive
/// from it.
class VynTextFrame : public drawing::AbstractTextFrame {
public:
    static std::atomic<int> s_class_type_counter;

    VynTextFrame() { ++s_class_type_counter; }
    ~VynTextFrame() override { --s_class_type_counter; }

    ISlideBase *getSlideBase() const;
    bool isNormalTextFrame() const override { return true; }

    AbstractTextStream *ensureTextStream() override;
    QList<zav::KStyleSheet *> getTextStyleSheets() override;
    /// The formats of plain text in this document.
    zav::KStyleSheet *getDefaultTextStyleSheet() const;

    drawing::Shape3D getTextFrameShape3D() override;
    drawing::Scene3D getTextFrameScene3D() const override;
    bool is3DFollowParent() const override;

    IKOMathSettings *getOMathSettings() override;

    AbstractSelection *createSelection(int id) override;
    HRESULT AutoFit(int, int) override { return E_NOTIMPL; }

    /// The user deleted text here. Idle time removes text boxes that were emptied so.
    bool isTextDeleted() const { return m_textDeleted; }
    void setTextDeleted(bool deleted) { m_textDeleted = deleted; }
    /// Which prompt the frame shows while it is empty. Kept with the shape, so that copies and files have it, too.
    drawing::TextBoxType textBoxType() const;
    void setTextBoxType(drawing::TextBoxType type);

    /// Lets the slide's animation hear of this text's paragraphs. Done for each text that is made; animation calls it
    /// for texts that are older than itself.
    void RegistEffectNotify();
    /// Animation lies above the models, and says here who listens on a slide; null for nobody.
    using EffectNotifyFinder = IEffectTextNotify *(*)(ISlideBase *slide);
    static void setEffectNotifyFinder(EffectNotifyFinder finder);

protected:
    KTextStreamBase *createTextStream(IKDataLayer *layer) override;

private:
    bool m_textDeleted = false;
};
