#pragma once

#include <QWebEngineView>

// Asks the user for a printer and prints the shown page on it.
void print_page(QWebEngineView&);
