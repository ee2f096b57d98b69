/*
 * Holds back the search for proxies with a semaphore, to show that questions are answered without
 * one until the search is over.
 */
#include "host/windows/proxies.h"

#include <gtest/gtest.h>
#include <QSemaphore>
#include <QTest>

TEST(Proxies, AreUsedOnceTheyAreFoundAndNeverWaitedFor) {
    // Shared with the search, which may outlive this test on its own thread.
    const auto found = std::make_shared<QSemaphore>();
    useSystemProxies([found](const QNetworkProxyQuery&) -> QList<QNetworkProxy> {
        found->acquire();
        // Handed back at once, so that later searches don't block.
        found->release();
        return {{QNetworkProxy::HttpProxy, "proxy.invalid", 8080}};
    });
    const auto proxy = [] {
        return QNetworkProxyFactory::proxyForQuery(QNetworkProxyQuery{QUrl{"https://tolvi.invalid"}})
            .first()
            .hostName();
    };
    EXPECT_EQ(proxy(), "");
    found->release();
    EXPECT_TRUE(QTest::qWaitFor([&] { return proxy() == "proxy.invalid"; }));
    // Replaces the factory set above, so that other tests don't meet its proxy.
    QNetworkProxyFactory::setUseSystemConfiguration(true);
}
