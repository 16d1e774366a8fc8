#pragma once

class KxStartup;

/// Offers the work that a crash interrupted, opens the files of the command line, and without any of both makes a blank
/// presentation that gives way to the first one that is opened.
void openFirstDocuments(const KxStartup &startup);
