/*
 * Holds the lists of words that fill the generated records. Most are drawn from with the shop's
 * seeded generator, where a draw depends on the length of the list, so an entry added or removed
 * can change which records come out, while a new spelling changes only the text. clientNames is
 * read by position instead.
 */
#pragma once

#include <QStringList>

// Names for the sample shop's records.
namespace server::sample {

// Client 1 gets the first name, client 2 the second, and so on. There are 60, exactly as many as
// the main shop has clients, so a shop with more needs a longer list. The second shop takes the
// first 9 again and addOtherProfessionals() the first 40, so one name can stand for several
// people.
inline const QStringList clientNames{"Awa Diop",
                                     "Modou Mbengue",
                                     "Fatou Sané",
                                     "Ibrahima Danfa",
                                     "Khady Ndour",
                                     "Omar Badiane",
                                     "Coumba Diallo",
                                     "Assane Thiaw",
                                     "Mariama Sambou",
                                     "Alioune Diatta",
                                     "Ndèye Fatou Wade",
                                     "Babacar Dioh",
                                     "Rokhaya Touré",
                                     "Saliou Dramé",
                                     "Astou Gningue",
                                     "Mamadou Lamine Cissokho",
                                     "Seynabou Faye",
                                     "Pape Demba Tamba",
                                     "Aïssatou Baldé",
                                     "Daouda Mané",
                                     "Bineta Kébé",
                                     "Serigne Mbacké Lô",
                                     "Yacine Dièye",
                                     "Thierno Sidibé",
                                     "Adama Coly",
                                     "Mame Diarra Ndao",
                                     "El Hadji Sougou",
                                     "Nafissatou Keïta",
                                     "Birame Ngom",
                                     "Sokhna Maï Thioune",
                                     "Boubacar Sagna",
                                     "Penda Diamé",
                                     "Malick Dione",
                                     "Anta Guissé",
                                     "Ousseynou Diouf",
                                     "Dieynaba Ly",
                                     "Cheikh Oumar Biaye",
                                     "Maïmouna Kandji",
                                     "Abdoulaye Faty",
                                     "Oumou Sall",
                                     "Famara Bodian",
                                     "Ramata Kane",
                                     "Lamine Bâ",
                                     "Codou Niang",
                                     "Mansour Senghor",
                                     "Aminata Ndong",
                                     "Gorgui Diagne",
                                     "Ndella Faye",
                                     "Youssoupha Mendy",
                                     "Arame Thiam",
                                     "Souleymane Kanté",
                                     "Marième Dieng",
                                     "Ismaïla Goudiaby",
                                     "Fanta Traoré",
                                     "Moustapha Djiba",
                                     "Diarra Fall",
                                     "Amadou Tidiane Sakho",
                                     "Ndeye Coumba Mbaye",
                                     "Samba Ndiaye",
                                     "Téning Sarr"};

// One of the 16 is drawn as the address of each client, whose town is Dakar throughout, even in
// the second shop.
inline const QStringList districts{"Sandaga", "Médina",     "Plateau", "Grand Yoff", "Parcelles Assainies",
                                   "Pikine",  "Guédiawaye", "HLM",     "Liberté 6",  "Ouakam",
                                   "Yoff",    "Colobane",   "Fass",    "Point E",    "Keur Massar",
                                   "Rufisque"};

// Each becomes a supplier of the shop, numbered 1 to 8 in this order, with a drawn phone number.
// Devices, purchases and debts keep the name itself, not the id. The first is also the party of
// known debts 2 and 5, so the list can't be empty.
inline const QStringList supplierNames{"Grossiste Allée 12", "Téléphonie du Baobab", "Comptoir du Port",
                                       "Ndar Import",        "Chez Bamba, Colobane", "Sahel Accessoires",
                                       "Galerie Petersen 4", "Atlantique Mobile"};

// Notes for about half of the debts that addDebtByHand() makes. Those that come from a sale or a
// purchase have none.
inline const QStringList debtReasons{"Avance sur marchandise", "Réparation d’écran, solde à la livraison",
                                     "Prêt entre confrères",   "Deux coques et un chargeur",
                                     "Reste sur un échange",   "Loyer du box de stockage"};

}  // namespace server::sample
