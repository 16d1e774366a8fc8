#pragma once
#include <QJsonValue>

class QWidget;

/// The page of the service for document rights, where the user says who may read an exported file. False when nothing was
/// chosen; what he chose is the service's own affair.
bool editDocumentRights(QWidget *parent, QJsonValue &rights);
