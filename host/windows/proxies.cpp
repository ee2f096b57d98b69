#include "host/windows/proxies.h"

#include <QSemaphore>
#include <thread>

namespace {

class Proxies : public QNetworkProxyFactory {
public:
    explicit Proxies(ProxySearch search) : search_{std::move(search)} {}

private:
    // Qt asks for each request, and never twice at once. A proxy that is known is told within a millisecond.
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override {
        const QList<QNetworkProxy> none{QNetworkProxy::NoProxy};
        if (!idle_->tryAcquire()) return none;
        const auto found = std::make_shared<QList<QNetworkProxy>>();
        std::thread{[search = search_, idle = idle_, query, found] {
            *found = search(query);
            idle->release();
        }}.detach();
        if (!idle_->tryAcquire(1, 50)) return none;
        idle_->release();
        return *found;
    }

    const ProxySearch search_;
    const std::shared_ptr<QSemaphore> idle_ = std::make_shared<QSemaphore>(1);
};

}  // namespace

void useSystemProxies(ProxySearch search) {
    QNetworkProxyFactory::setApplicationProxyFactory(new Proxies{std::move(search)});
}
