#pragma once
// Words of a chart, for typing and formatting as in any text.
#include "core/chart/chart_scene.h"
#include "core/text/text_frame.h"

namespace chart {

class KCTChartLayer;
class Node;

/// A face over the chart's markup, which stays the truth: it is read from there, and each change is written back. Child
/// of the chart, made when somebody needs the text, and lives as long as the chart.
class KCTTextFrame final : public drawing::AbstractTextFrame {
public:
    explicit KCTTextFrame(const PartRef &of);
    ~KCTTextFrame() override;

    const PartRef &of() const { return m_of; }
    /// People write titles and single labels. All others, such as the words at axes, come from the data: they only take
    /// formats.
    static bool hasOwnWords(const PartRef &part);
    bool canWrite() const { return m_isBusy || hasOwnWords(m_of); }
    /// Reads again if the markup isn't what it knows. An element that is gone has an empty text.
    void follow();
    bool isTypedIn() const;
    /// Whoever holds the text asks before each use: then it says what the chart does.
    bool isInUse() const override;

    int getLayerType() const override;
    QList<zav::KStyleSheet *> getTextStyleSheets() override;
    /// Writes a changed text.
    void notifyModelChanging(unsigned hint) override;
    void notifyModelChanged(unsigned hint) override;

protected:
    /// Without a store: undo knows the markup only.
    KTextStreamBase *createTextStream(IKDataLayer *) override;

private:
    KCTChartLayer *chart() const;
    /// Stands for what the chart will say some day, such as labels that nobody has asked for yet.
    bool isForNewWords() const { return m_of.part == Part::None; }
    /// The words as the chart shows them; of no part when it doesn't.
    SceneText shown() const;
    /// What the chart says now.
    QByteArray markup(const Node *same = nullptr) const;
    /// No word shows when they change.
    QByteArray formatsOfNewWords() const;
    /// The text as the writer spells it.
    std::unique_ptr<Node> written();
    void write();
    void relatePictures(Node &text);
    void writeWords(Node &element, const Node &text) const;
    void writeFormats(Node &element, const Node &text) const;

    const PartRef m_of;
    QByteArray m_known, m_knownLook;
    std::unique_ptr<Node> m_written;
    zbase::tv_stdptr<zav::KStyleSheet> m_look;
    bool m_isBusy = false;
};

}
