#pragma once
// Printers: Qt's, with the faces that the program's print service and dialogs use.
#include "core/base/types.h"

#include <QHash>
#include <QObject>
#include <QPageSize>
#include <QPrinter>
#include <QPrinterInfo>
#include <QRectF>
#include <QStringList>
#include <QVector>

#include <functional>

namespace zav_qt {

class QPrinterInfo : public ::QPrinterInfo {
public:
    QPrinterInfo() = default;
    QPrinterInfo(const ::QPrinterInfo &info)
        : ::QPrinterInfo(info)
    {
    }
    // Whether callers may wait for a slow print server; asked here, it always answers at once from Qt.
    static QPrinterInfo defaultPrinter(bool wait = true);
    static QStringList availablePrinterNames(bool wait = true);
};

class QPrinter : public ::QPrinter {
public:
    explicit QPrinter(const ::QPrinterInfo &info, PrinterMode mode = HighResolution, bool wait = true);

    /// False for a printer that has vanished since it was chosen.
    bool isValid() const;
    /// The whole sheet, and the part that the printer reaches, in twips from the sheet's corner.
    QRectF paperRectInTwips() const;
    QRectF printableAreaInTwips() const;
};

}

namespace zpt {

/// The printer of that name, else the given one.
zav_qt::QPrinterInfo findPrinterByName(const QString &name, const QPrinterInfo &otherwise = {});
QRectF printPaperRectInTwips(const QPrinter &printer);
QRectF printableAreaInTwips(const QPrinter &printer);
struct PrinterJob {
    QString title;
    int copies = 1;
    bool collate = true;
    int duplex = 1; ///< KDeviceMode::Duplex
    bool colors = true; ///< else coloured ink stays unused
    int paperSource = 0; ///< PaperSource::id; 0: the printer's own choice
    QPageSize paper;
    QHash<QString, QString> features; ///< chosen values by PrinterFeature::name
    bool isDraft = false; ///< saves ink, where nobody chose a quality
};

/// Something that a printer lets people choose, in its own words: kind of paper, quality, stapling.
struct PrinterFeature {
    struct Value {
        QString name, label;
    };
    QString name, label, standard;
    QVector<Value> values;
};
/// Asks the printer; none when it doesn't answer.
QVector<PrinterFeature> printerFeatures(const QString &printer);

/// A tray. Files keep its number: below 256 as Windows drivers number trays, above it counts the printer's own.
struct PaperSource {
    int id;
    QString name, label;
};
QVector<PaperSource> paperSources(const QString &printer);
/// It makes files of what is printed, and no paper. Empty: the system's printer.
bool makesFiles(const QString &printer);
/// Hands a finished PDF to the print system, which keeps a copy. OLE_E_NOTRUNNING when the printer has vanished.
HRESULT sendToPrinter(const QString &printer, const QString &document, const PrinterJob &job);

}

/// What a printer does unless told otherwise.
struct KDeviceMode {
    enum Duplex { Simplex = 1, Vertical = 2, Horizontal = 3 };
    int duplex = Simplex;
    int source = 0; ///< paper tray
    int copies = 1;
    bool collate = true;
    bool landscape = false;
    QHash<QString, QString> features; ///< as in PrinterJob
};

class IKPrinterSet {
public:
    /// As the user set it in this run, else as the print system says.
    virtual HRESULT deviceMode(const QString &printer, KDeviceMode *mode) const = 0;
    virtual HRESULT setDeviceMode(const QString &printer, const KDeviceMode &mode) = 0;
    /// Make and model, as the print system names them.
    virtual QString driverName(const QString &printer) const = 0;

protected:
    ~IKPrinterSet() = default;
};
IKPrinterSet *_zav_GetPrinterSet();

/// Brackets around questions to the print system; they show in the log when such a question hangs.
class KPrinterPref {
public:
    static KPrinterPref &getInstance();
    void startApi(const char *tag);
    void endApi(const char *tag);
};

class KPrinterPrefApi {
public:
    explicit KPrinterPrefApi(const char *tag)
        : m_tag(tag)
    {
        KPrinterPref::getInstance().startApi(m_tag);
    }
    ~KPrinterPrefApi() { KPrinterPref::getInstance().endApi(m_tag); }

private:
    const char *m_tag;
};

/// Asks the print system for its printers in the background, as a slow server must not hold the windows.
class KThreadingPrint : public QObject {
    Q_OBJECT
public:
    static KThreadingPrint *getInstance();

    /// Asks anew. Returns at once, or a moment later with the answer, so that nobody sees a list that only flickers.
    void start();
    bool isThreadRunning() const { return m_running; }
    // The last answer.
    QStringList requestAvailablePrinterNames() const { return m_names; }

    struct Answer {
        QStringList names;
    };
    /// For tests: another print system.
    void setSource(std::function<Answer()> source) { m_source = std::move(source); }

Q_SIGNALS:
    void threadingFinished();
    /// The print system doesn't answer, and may never do so.
    void fakeTimeout();

private:
    KThreadingPrint() = default;
    void take(int question, const Answer &answer);

    std::function<Answer()> m_source;
    QStringList m_names;
    int m_question = 0;
    bool m_running = false;
};
