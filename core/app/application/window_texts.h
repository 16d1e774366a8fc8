#pragma once

class QObject;
class TextTable;

/// What the window says in the language of its user. Where only the other Chinese has a table, that one is rewritten.
TextTable *createWindowTexts(QObject *parent);
