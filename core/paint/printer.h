#pragma once
// Printers: Qt's, with the faces that the program's print service and dialogs use.
#include "core/base/types.h"

#include <QObject>
#include <QPageSize>
#include <QPrinter>
#include <QPrinterInfo>
#include <QRectF>
#include <QStringList>
#include <QVector>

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
    static QString defaultPrinterName(bool wait = true);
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

struct QPrintWorker {
    /// Nothing to recover from: a failed print system answers with an error.
    static bool tryRecoverForException() { return false; }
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
    int paperSource = 0; ///< as a Windows driver numbers it; 0: the printer's own choice
    QPageSize paper;
};
/// Where a printer takes paper from.
struct Tray {
    int source; ///< as PrinterJob has it
    QString name;
};
QVector<Tray> printerTrays(const QString &printer);
/// Hands a finished PDF to the print system, which keeps a copy. OLE_E_NOTRUNNING when the printer has vanished.
HRESULT sendToPrinter(const QString &printer, const QString &document, const PrinterJob &job);
/// Qt's printers only, no native device or format.
inline bool queryCrossPlatformPrint()
{
    return true;
}

}

/// What a printer does unless told otherwise.
struct KDeviceMode {
    enum Duplex { Simplex = 1, Vertical = 2, Horizontal = 3 };
    int duplex = Simplex;
    int source = 0; ///< paper tray
    int copies = 1;
    bool collate = true;
    bool landscape = false;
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
    void enterScene(int scene, int flags);
    void leaveScene(int scene);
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

class KPrinterPrefScene {
public:
    explicit KPrinterPrefScene(int scene)
        : m_scene(scene)
    {
        KPrinterPref::getInstance().enterScene(m_scene, 0);
    }
    ~KPrinterPrefScene() { KPrinterPref::getInstance().leaveScene(m_scene); }

private:
    int m_scene;
};

/// The place where questions to a slow print system can be asked in the background. The print system of this machine
/// keeps its answers itself, so none are: callers are told to ask directly, and nothing is ever under way.
class KThreadingPrint : public QObject {
    Q_OBJECT
public:
    static KThreadingPrint *getInstance();

    bool isEnabled(int = 0) const { return false; }
    bool isThreadRunning() const { return false; }
    bool isRunningTimeout() const { return false; }
    bool isInterrupted() const { return false; }
    /// Answers come from what was asked before.
    bool isCacheScene() const { return false; }
    /// Callers may wait.
    bool isWaitScene() const { return true; }
    bool isAsynAbortEnabled() const { return false; }
    static bool isSehHandlerEnabled() { return false; }

    QString requestDefaultPrinterName();
    QStringList requestAvailablePrinterNames();
    bool requestPrinterInfoIsNull(const QString &name);
    bool requestDefaultPrinterNameAndIsNull(QString *name);

    void fakeStartWait(const QString &, bool) { }
    bool hasFakeWaiting() const { return false; }
    bool hasFakeWaitingWithoutTimeout() const { return false; }
    void clearAllTaskResult() { }

Q_SIGNALS:
    void fakeStarted(const QString &name);
    void fakeTimeout(const QString &name);
    void threadingStarted();
    void threadingBeforeFinished();
    void threadingFinished();

private:
    KThreadingPrint() = default;
};
