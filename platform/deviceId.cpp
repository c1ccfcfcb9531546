/*
 * Derives the id as an HMAC of the machine's own identifier, keeping 32 hex digits.
 */
#include "platform/deviceId.h"

#include <QMessageAuthenticationCode>
#include <QSysInfo>

QString platform::DeviceId() {
    return QMessageAuthenticationCode::hash(QSysInfo::machineUniqueId(), "quvero device", QCryptographicHash::Sha256)
        .toHex()
        .left(32);
}
