#pragma once
// Groups whose controls are a plain list: a label, a value, how to read and write it.
#include "core/app/taskpane/format_pane.h"

struct KFormatField {
    enum Kind {
        Percent, ///< a fraction of 1
        Points, ///< EMU, shown in points
        Length, ///< EMU, shown in the user's unit
        Degrees,
        Number,
        Color,
        Choice, ///< a number of `choices`, from 0
        Check,
        Text,
        Paragraph,
        Heading, ///< no value
        Button, ///< set is run with a click, outside of any undo step
    };
    const char *label;
    Kind kind;
    std::function<QVariant(FormatItem &)> get;
    /// Null: the field only shows.
    std::function<void(FormatItem &, const QVariant &)> set;
    double min = 0, max = 100;
    QStringList choices = {};
    FormatReach reach = FormatReach::Members;
    /// Null: always. Else the field is hidden while the first item knows no such thing.
    std::function<bool(FormatItem &)> applies = {};
};

class KFormatFieldsContent : public KxFormatGroupContent {
    Q_OBJECT
public:
    /// step: what undo calls a change here.
    KFormatFieldsContent(KxFormattingTp *pane, const QString &step, const std::vector<KFormatField> &fields, QWidget *parent = nullptr);
    void initUi() override;
    /// The fields are about frames, also those of tables, charts and groups: place, size, names.
    void setOfFrames(bool on) { m_ofFrames = on; }
    const std::vector<KFormatField> &fields() const { return m_fields; }

    FormatTargetPtr target(bool forChange = false) const override;

public Q_SLOTS:
    void onUpdateDataRequest() override;

private:
    struct Row {
        QWidget *label = nullptr, *control = nullptr;
        std::function<void(const QVariant &)> show;
    };
    Row makeRow(int index);
    void put(int index, const QVariant &value);

    QString m_step;
    std::vector<KFormatField> m_fields;
    QVector<Row> m_rows;
    bool m_ofFrames = false, m_showing = false;
};

/// The layer's own groups by name; null for names that it doesn't know.
KxFormatGroupContent *createFormatFields(KxFormattingTp *pane, const GUID &id);

/// Place, size, turn and scale.
class KxFormatGroupContent_Size : public KFormatFieldsContent {
    Q_OBJECT
public:
    explicit KxFormatGroupContent_Size(
        KxFormattingTp *pane, QWidget *parent = nullptr, const std::vector<KFormatField> &more = {});
};
