#pragma once

#include <QString>

// Names the organisation whose installers may be started.
struct Publisher {
    QString name;              // the organisation that the certificate names
    QString authorities = {};  // a file with the certificates that vouch for it; else those of this computer
};

// Whether the program is whole and signed by them.
bool isSignedBy(const Publisher& publisher, const QString& program);
