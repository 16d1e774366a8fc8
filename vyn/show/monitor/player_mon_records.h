#pragma once
// What a running show tells whoever measures it: small records, packages on a socket first and then text in a dump.
#include <QString>

class QDataStream;
class QTextStream;

struct PlayerMonRecordData {
    enum Kind : qint32 { PlayStart, PlayEnd, Fps, SlideStart, TransitionStart, SceneClip, CaptureScreenClip, TimeStamp, FrameProcessTime, Kinds };
    Kind kind = PlayStart;
    qint64 number = 0; ///< frames, a slide from 0, or milliseconds
    QString text {}; ///< lines of JSON members, or a path

    void write(QDataStream &package) const;
    /// With its kind. False for a kind that nobody knows; the stream tells when the rest is still to come.
    bool read(QDataStream &package);
    /// Text goes in as it is.
    QString toJson() const;
    /// line: the one that holds the "id"; longer records go on in the dump.
    bool fromJson(const QString &line, QTextStream &dump);
};

/// The word behind a key, which has its quotes; null without one.
QString extractJsonValue(const QString &line, const QString &key);

/// Builds such texts. Each member or value brings the comma before it.
class PlayerMonJsonWriter {
public:
    explicit PlayerMonJsonWriter(QString indent = {}) : m_indent(std::move(indent)) { }

    void addNode(const QString &name, const QString &value) { addRawNode(name, quoted(value)); }
    void addNode(const QString &name, int value) { addRawNode(name, QString::number(value)); }
    void addNode(const QString &name, unsigned value) { addRawNode(name, QString::number(value)); }
    void addNode(const QString &name, double value) { addRawNode(name, QString::number(value)); }
    void addNodeName(const QString &name);
    void addRawNode(const QString &name, const QString &json);
    void appendNodeValue(const QString &value) { appendRawNodeValue(quoted(value)); }
    void appendNodeValue(double value) { appendRawNodeValue(QString::number(value)); }
    void appendRawNodeValue(const QString &json);
    QString getString() const { return m_text; }

private:
    static QString quoted(const QString &value) { return QLatin1Char('"') + value + QLatin1Char('"'); }
    void separate(const QString &separator);
    QString m_indent, m_text;
    bool m_needsSeparator = false;
};
