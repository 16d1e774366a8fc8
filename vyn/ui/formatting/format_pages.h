/*
 * Divides the formatting pane into pages and the properties on them. A page keeps the type it was
 * made with and hands it on to the properties that its createProperty makes. The properties
 * override the steps that add groups, so the selection at that time decides what they show.
 */
#pragma once
#include "core/app/taskpane/format_pane.h"

/// A page of the formatting pane: for shapes, their text, charts, or the slide's background.
class KxVynFormatOption : public KxFormatOption {
    Q_OBJECT
public:
    KxVynFormatOption(QWidget *pane, FormatOptionType type);
    FormatOptionType type() const override { return m_type; }
    const char *rawText() const override;
    // Types without a class of their own here are left to the base.
    KxFormatProperty *createProperty(FormatPropertyType type) override;

private:
    FormatOptionType m_type;
};

class KxVynFormatProperty_FillAndLine : public KxFormatProperty_FillAndLine {
    Q_OBJECT
public:
    using KxFormatProperty_FillAndLine::KxFormatProperty_FillAndLine;
    void addFill(KxFormattingTp *pane) override;
};
class KxVynFormatProperty_SizePro : public KxFormatProperty_SizePro {
    Q_OBJECT
public:
    using KxFormatProperty_SizePro::KxFormatProperty_SizePro;
    void addSizeProperties(KxFormattingTp *pane) override;
};
class KxVynFormatProperty_Picture : public KxFormatProperty_Picture {
    Q_OBJECT
public:
    using KxFormatProperty_Picture::KxFormatProperty_Picture;
    void addPicEffects(KxFormattingTp *pane) override;
};
// Derives from the plain property and not from the one for fill and line, since a background takes
// only the fill group here.
class KxFormatProperty_Background : public KxFormatProperty {
    Q_OBJECT
public:
    using KxFormatProperty::KxFormatProperty;
    FormatPropertyType type() const override { return FormatPropertyBackground; }
    const char *rawText() const override { return QT_TR_NOOP("Fill"); }
    QIcon icon(FCS_Control_State state) const override;
    void addFill(KxFormattingTp *pane) override;
};
