import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import type { Backend } from '../backend';
import { cityAt } from '../regions';
import type { User } from '../users';
import type { Random } from './random';

type Row = [
  name: string,
  category: PlaceCategory,
  description: string,
  address: string,
  lat: number,
  lng: number,
  cover: string,
  logo: string,
];

const { BAR, BATH, LODGING, HEALTH, CULTURE, OUTDOOR, LEISURE, OTHER } = PlaceCategory;

const places: Row[] = [
  [
    '落日海岸',
    BAR,
    '露台朝西，日落前一小时点单送小食。周四黑胶夜。',
    '上海市静安区愚园路沿线',
    31.2231,
    121.4352,
    'sunset-hill',
    'first-light',
  ],
  [
    '二楼有光',
    CULTURE,
    '独立书店兼放映室，每周三放一部没人点的电影。',
    '上海市徐汇区武康路附近',
    31.2094,
    121.4371,
    'toy-bird',
    'wall-clock',
  ],
  [
    '慢火',
    LEISURE,
    '一张长桌，十二个位子，厨师今天想做什么就做什么。',
    '上海市黄浦区复兴中路附近',
    31.2148,
    121.4669,
    'drum-and-wine',
    'half-a-fig',
  ],
  [
    '水汽',
    BATH,
    '干净、安静、热水管够。毛巾每人两条，请勿带手机入池。',
    '上海市长宁区定西路附近',
    31.2087,
    121.4209,
    'forest-brook',
    'brook-steps',
  ],
  [
    '岩点攀岩馆',
    OUTDOOR,
    '新手每晚七点免费课，摔了有垫子。',
    '上海市普陀区长寿路附近',
    31.2402,
    121.4381,
    'limestone-ridge',
    'snowy-peaks',
  ],
  [
    '鼓楼下',
    BAR,
    '现场音乐，周五非洲鼓工作坊，邻居凭耳塞换啤酒。',
    '上海市虹口区四川北路附近',
    31.2605,
    121.4834,
    'djembe',
    'wine-table',
  ],
  [
    '橘猫咖啡',
    LEISURE,
    '猫是老板，人是店员。手冲三十八，摸猫免费。',
    '上海市静安区铜仁路附近',
    31.2279,
    121.4511,
    'espresso',
    'ginger-cat',
  ],
  [
    '松弛理疗',
    HEALTH,
    '运动按摩与拉伸，预约制，不推销办卡。',
    '上海市浦东新区商城路附近',
    31.2331,
    121.5152,
    'dandelions',
    'dandelion-close',
  ],
  [
    '江边仓库',
    CULTURE,
    '旧仓库改的画廊，展签都是手写的。',
    '上海市杨浦区杨树浦路附近',
    31.2579,
    121.5343,
    'paint-brushes',
    'blue-brush',
  ],
  [
    '云上民宿',
    LODGING,
    '莫干山脚，四间房，早饭有自家腌的萝卜。',
    '湖州市德清县莫干山镇',
    30.5871,
    119.8744,
    'autumn-hills',
    'larch-slope',
  ],
  [
    '湖畔小筑',
    LODGING,
    '推窗见湖，骑车五分钟到断桥。',
    '杭州市西湖区北山街附近',
    30.2592,
    120.1448,
    'summer-palace',
    'dahlia',
  ],
  [
    '后海那棵树',
    BAR,
    '冬天有炉子，夏天有风。',
    '北京市西城区后海附近',
    39.9409,
    116.3836,
    'wine-table',
    'drum-and-wine',
  ],
  [
    '玉林夜话',
    BAR,
    '成都，民谣和冰粉，唱到十二点。',
    '成都市武侯区玉林西路附近',
    30.6312,
    104.0569,
    'djembe',
    'espresso',
  ],
  [
    '南澳潜点',
    OUTDOOR,
    '带证潜水，装备可租，水况当天早上通知。',
    '深圳市大鹏新区南澳街道',
    22.5337,
    114.4862,
    'milky-way-sea',
    'milky-way-tall',
  ],
  [
    'Second Home',
    LEISURE,
    'Board games, slow coffee and a dog called Biscuit.',
    'Near Brick Lane, London',
    51.5218,
    -0.0717,
    'spaniels',
    'spaniel-waiting',
  ],
  [
    'The Dry Dock',
    BAR,
    'Alcohol-free bar with a very serious playlist.',
    'Williamsburg, New York',
    40.7143,
    -73.9614,
    'estuary-bridge',
    'bridge-cables',
  ],
  [
    'Silom Steam',
    BATH,
    'Herbal steam, cold plunge, quiet courtyard.',
    'Silom, Bangkok',
    13.7281,
    100.5341,
    'brook-steps',
    'dahlia',
  ],
  [
    '星空露营地',
    OTHER,
    '没有信号，这是优点。',
    '上海市崇明区东滩附近',
    31.5178,
    121.9432,
    'deep-sky',
    'milky-way-tall',
  ],
];

/** Puts the places on the map and lets people check in at them. */
export function seedPlaces({ clubs, posts, users }: Backend, people: User[], random: Random): void {
  const ids = places.map(([name, category, description, address, lat, lng, cover, logo]) => {
    const club = clubs.create({
      ...{ name, category, description, address, lat, lng },
      owner: random.pick(people).id,
      logo: `seed/photos/${logo}.jpg`,
      cover: `seed/photos/${cover}.jpg`,
      phone: '',
      wechat: `quon_${cover.replaceAll('-', '_')}`,
      contacts: random.next() < 0.5 ? [{ type: 'Instagram', id: `quon.${cover}` }] : [],
      adminCode: cityAt(lat, lng)?.adminCode ?? '',
      status: ClubStatus.NORMAL,
    });
    return club.id;
  });
  for (const post of posts.newest()) {
    const city = users.get(post.author)?.profile.district;
    const nearby = ids.filter((id) => {
      const club = clubs.get(id)!;
      return cityAt(club.lat, club.lng)?.name === city;
    });
    if (!post.sourceId && nearby.length > 0 && random.next() < 0.25) {
      posts.all.patch(post.id, { clubId: random.pick(nearby) });
    }
  }
}
