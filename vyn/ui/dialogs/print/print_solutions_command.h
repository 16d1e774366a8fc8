#pragma once
#include "core/app/command/command.h"
#include "vyn/application/presentation/output/print_solutions.h"

/// The kept sets of print settings: takes one, keeps the present ones under a name, or throws one away.
class KxVynUserConfigCommand : public KListCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxVynUserConfigCommand(QObject *host, QObject *parent);
    void update() override;
    void beforePopup() override;

Q_SIGNALS:
    /// The print options are others now.
    void applied();

private:
    KCommand *add(KAbstractListCommand *list, const QString &text, const std::function<void()> &run);
    void apply(const QString &path);
    void followPrinter();
    static void tellFailures(const QVector<KxUserConfigFailItem> &failed);
    void keep();

    QString m_taken; ///< the file of the set that was taken last
    QString m_printer; ///< that the preview showed last
};
