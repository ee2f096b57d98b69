#pragma once

#include "tests/service/local_service.h"

namespace server {

// The service's controls by hand, outside its API:
//     curl localhost:PORT/controle                                         what was received
//     curl localhost:PORT/controle -d '{"statut": 500, "ligne": "GET /dettes", "fois": 2}'
//     curl localhost:PORT/controle -X DELETE                               all goes well again
// Instead of "statut": "lent" (milliseconds), "muet", "coupe", "tronque", "jeton_refuse" (true), "texte" or "taille"
// (an answer of so many bytes).
Json control(LocalService& service, const ReceivedRequest& request);

}  // namespace server
