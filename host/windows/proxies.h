#pragma once

#include <functional>
#include <QNetworkProxyFactory>

// Requests go through the proxy that Windows names. It may search the whole network for one, which takes seconds where
// there is none; Qt would wait for that on the event loop. So what begins meanwhile goes out directly.
using ProxySearch = std::function<QList<QNetworkProxy>(const QNetworkProxyQuery&)>;
void useSystemProxies(ProxySearch search = QNetworkProxyFactory::systemProxyForQuery);
