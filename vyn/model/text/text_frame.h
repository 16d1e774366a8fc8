#pragma once
#include "core/text/text_frame.h"

#include <atomic>

class KTextStreamBase;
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

protected:
    KTextStreamBase *createTextStream(IKDataLayer *layer) override;

private:
    bool m_textDeleted = false;
};
