/*
 * Builds a request from a call's kernel, runs it and hands the answer to the block or posts it as
 * a notification. requestApiSynchronous() is where every call arrives: it answers a Proceed call
 * on the spot, and otherwise puts a RaApiTask into tasks_ and starts its request. The task stays
 * there until its answer is delivered or the call is cancelled.
 */
#include "online/kernel/RaApiService.h"

#include "foundation/network/RaUserRequest.h"
#include "online/ServiceAddress.h"
#include "online/kernel/RaApiCache.h"
#include "platform/core/Values.h"

using enum RaApiKernel::ConstructType;
using enum RaApiKernel::OutputType;

namespace {

// One without an address fails when it is started.
RaUserRequest::Pointer buildRequestWithApiKernel(const RaApiKernel &kernel) {
    const QUrl url(kernel.url);
    // Comes before the switch, so that no way of building a request can put the token into an
    // unfit address.
    if (kernel.input.contains(RaApiKernel::TokenKey) && !ServiceAddress::mayCarrySecrets(url))
        return RaUserRequest::create({});
    switch (kernel.constructType) {
    case RaApiKernel::ConstructType::Query: {
        const auto request = RaUserRequest::withURLParamDic(url, kernel.input);
        request->setHttpMethod("GET");
        return request;
    }
    case PathPattern:
        // Takes the text instead of the QUrl, since it is still a pattern to be filled from the
        // input.
        return RaUserRequest::withRestfulURLFormat(kernel.url, kernel.input);
    case JsonBody:
        return RaUserRequest::create(url, kernel.input);
    case FormBody:
        return RaUserRequest::withBodyValues(url, kernel.input);
    }
    return RaUserRequest::create({});
}

// One running call. Its description may change meanwhile, so it has a kernel of its own.
struct RaApiTask final : RaElement {
    explicit RaApiTask(const std::shared_ptr<RaApi> &description) : api(description), kernel(api->kernel) {}
    ~RaApiTask() override { request->cancel(); }
    void destroy() override { request->cancel(); }

    void deliver(const QVariant &answer) const {
        if (kernel.outputType == Block)
            return api->apiBlockOutputHandler(answer, kernel);
        // The handlers get the kernel with its token. It is removed just from the copy that is
        // posted, and after they have run.
        RaApiAnswer content{api->apiResponseHandler ? api->apiResponseHandler(answer, kernel)
                                                    : api->apiHandleResponse(answer, kernel),
                            kernel, api->apiNotificationUserInfo(answer, kernel)};
        content.kernel.input.remove(RaApiKernel::TokenKey);
        Notice<RaApiAnswer>(kernel.notification).post(content);
    }

    // The order of these members matters: the kernel is copied from api, and the request is built
    // from that kernel.
    const std::shared_ptr<RaApi> api;
    const RaApiKernel kernel;
    const RaUserRequest::Pointer request = buildRequestWithApiKernel(kernel);
};

} // namespace

RaApiService::Uid RaApiService::requestApiAsynchronous(const std::shared_ptr<RaApi> &api) {
    // The result of a Proceed call goes through the same conversion to a number, so one that is no
    // number should be fetched with requestApiSynchronous().
    return static_cast<Uid>(Values::integer(requestApiSynchronous(api)));
}

QVariant RaApiService::requestApiSynchronous(const std::shared_ptr<RaApi> &api) {
    const auto output = api->kernel.outputType;
    if (output == Proceed)
        return api->apiProceedMethod(api->kernel);
    if (output != Block && output != RaApiKernel::OutputType::Notification)
        return RaCollector::None;

    const auto task = std::make_shared<RaApiTask>(api);
    // Inserted before the start, because a call that can't be sent is answered during it, and the
    // handler needs the uid to remove the task. The uid returned may thus belong to a call that
    // has already ended.
    const Uid uid = tasks_.insertElement(task);
    task->request->startWithSuccessBlock(
        [this, uid, running = std::weak_ptr(task)](const QVariantMap &answer) {
            if (const auto ended = running.lock()) {
                // The locked pointer keeps the task alive even if the receiver cancels this very
                // call.
                ended->deliver(answer);
                tasks_.removeElementWithUid(uid);
            }
        });
    return uid;
}

RaApiService::Uid RaApiService::requestApiWithKernel(const RaApiKernel &kernel) {
    // A plain RaApi passes the answer on unchanged and has no block set, so this suits kernels
    // that ask for a notification.
    const auto api = std::make_shared<RaApi>();
    api->kernel = kernel;
    return requestApiAsynchronous(api);
}

bool RaApiService::hasCache(const RaApi &api) {
    // The cache is null until setApiCacheType() is called; the type in the kernel alone doesn't
    // provide one.
    return api.apiCache() && api.apiCache()->cacheEnough(api.kernel);
}

QVariant RaApiService::requestCache(const RaApi &api) {
    return api.apiCache() ? api.apiCache()->getCache(api.kernel) : QVariant();
}
