#pragma once
// The assistant is an add-on, and asks a service whose address people entered. Without both, nothing of it is seen.
#include <QObject>
#include <QVariantMap>

/// What its box is about; the key "AigcWidgetBoxType" of a request.
enum AigcBox { TextBox = 1, PageBox = 2, NotesBox = 4, PictureBox = 6, BackgroundBox = 7 };

/// An add-on may register "zcopilotentrylite" to choose among entries, with getEntryVisible(QString).
bool isAssistantEntryVisible(const QString &entry);

/// Loads the add-on, has people sign in where that is wanted, and shows the box.
class KxVynAigcEntryHelper : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
    void showAigcBox(const QVariantMap &request);

private:
    void doShowAigcBox();
    QVariantMap m_request; ///< the last one counts while people sign in
};
