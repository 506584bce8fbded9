/** Power in percent, speed in millimetres a second, passes, lines per centimetre. */
export type Setting = [power: number, speed: number, passes?: number, density?: number];

export interface Recipe {
  id: number;
  name: string;
  chinese: string;
  picture: string;
  thickness: number | null;
  burns?: boolean;
  category: string;
  /** For a laser of 20 W. What is missing can't be done. */
  cut?: Setting;
  score?: Setting;
  fill?: Setting;
  photo?: Setting;
  /** For a metal cutter of 1200 W. */
  cutMetal?: Setting;
  markMetal?: Setting;
}

/** Tried on our own machines. Later materials get ids of their own: projects remember them. */
export const RECIPES: Recipe[] = [
  {
    ...{ id: 1001, name: 'Basswood 3 mm', chinese: '椴木 3 mm', picture: 'basswood', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 10], score: [15, 120], fill: [60, 160, 1, 100], photo: [45, 200, 1, 100] },
  },
  {
    ...{ id: 1002, name: 'Plywood 3 mm', chinese: '胶合板 3 mm', picture: 'plywood', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 8], score: [18, 120], fill: [60, 180, 1, 100], photo: [50, 220, 1, 100] },
  },
  {
    ...{ id: 1003, name: 'Walnut 3 mm', chinese: '胡桃木 3 mm', picture: 'walnut', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 6], score: [20, 110], fill: [70, 150, 1, 100], photo: [60, 180, 1, 100] },
  },
  {
    ...{ id: 1004, name: 'Cherry 3 mm', chinese: '樱桃木 3 mm', picture: 'cherry', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 7], score: [18, 110], fill: [65, 160, 1, 100], photo: [55, 190, 1, 100] },
  },
  {
    ...{ id: 1005, name: 'Bamboo 3 mm', chinese: '竹板 3 mm', picture: 'bamboo', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 5], score: [20, 110], fill: [65, 170, 1, 100], photo: [55, 200, 1, 100] },
  },
  {
    ...{ id: 1006, name: 'MDF 3 mm', chinese: '密度板 3 mm', picture: 'mdf', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 5, 2], score: [20, 120], fill: [60, 200, 1, 100], photo: [50, 220, 1, 100] },
  },
  {
    ...{ id: 1007, name: 'Kraft board', chinese: '牛皮纸板', picture: 'kraft-board', thickness: 1 },
    ...{ burns: true, category: 'Paper' },
    ...{ cut: [80, 40], score: [10, 150], fill: [25, 250, 1, 100], photo: [20, 280, 1, 100] },
  },
  {
    ...{ id: 1008, name: 'Card 300 g', chinese: '卡纸 300 克', picture: 'card', thickness: 0.4 },
    ...{ burns: true, category: 'Paper' },
    ...{ cut: [60, 60], score: [8, 160], fill: [18, 300, 1, 100], photo: [15, 320, 1, 100] },
  },
  {
    ...{ id: 1009, name: 'Leather 2 mm', chinese: '皮革 2 mm', picture: 'leather', thickness: 2 },
    ...{ burns: true, category: 'Leather' },
    ...{ cut: [100, 12, 2], score: [15, 130], fill: [40, 220, 1, 100], photo: [35, 240, 1, 100] },
  },
  {
    ...{ id: 1010, name: 'Cork 2 mm', chinese: '软木 2 mm', picture: 'cork', thickness: 2 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [90, 20], score: [12, 140], fill: [30, 240, 1, 100], photo: [25, 260, 1, 100] },
  },
  {
    ...{ id: 1011, name: 'Felt 3 mm', chinese: '毛毡 3 mm', picture: 'felt', thickness: 3 },
    ...{ burns: true, category: 'Fabric' },
    ...{ cut: [80, 20], score: [10, 150], fill: [22, 260, 1, 80] },
  },
  {
    ...{ id: 1012, name: 'Acrylic, black 3 mm', chinese: '黑色亚克力 3 mm', picture: 'acrylic-black', thickness: 3 },
    ...{ category: 'Plastic' },
    ...{ cut: [100, 3, 2], score: [30, 100], fill: [60, 180, 1, 120], photo: [50, 200, 1, 120] },
  },
  {
    ...{ id: 1013, name: 'Slate coaster', chinese: '石板杯垫', picture: 'slate', thickness: 5, category: 'Stone' },
    ...{ score: [60, 80], fill: [80, 160, 1, 120], photo: [70, 180, 1, 120] },
  },
  {
    ...{ id: 1014, name: 'Stainless 1 mm', chinese: '不锈钢 1 mm', picture: 'steel', thickness: 1, category: 'Metal' },
    ...{ score: [100, 20], fill: [100, 40, 1, 200], photo: [100, 50, 1, 200] },
    ...{ cutMetal: [100, 60], markMetal: [15, 120] },
  },
  {
    ...{ id: 1015, name: 'Aluminum, red', chinese: '红色铝片', picture: 'aluminium-red', thickness: 1 },
    ...{ category: 'Metal', score: [40, 100], fill: [60, 160, 1, 160], photo: [50, 180, 1, 160] },
  },
  {
    ...{ id: 1016, name: 'Plywood 5 mm', chinese: '胶合板 5 mm', picture: 'plywood', thickness: 5 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 4], score: [18, 120], fill: [60, 180, 1, 100], photo: [50, 220, 1, 100] },
  },
  {
    ...{ id: 1017, name: 'Balsa 2 mm', chinese: '轻木 2 mm', picture: 'balsa', thickness: 2 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [70, 30], score: [8, 150], fill: [25, 260, 1, 100], photo: [20, 280, 1, 100] },
  },
  {
    ...{ id: 1018, name: 'Oak veneer', chinese: '橡木皮', picture: 'oak', thickness: 0.6 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [70, 35], score: [16, 130], fill: [55, 190, 1, 100], photo: [45, 220, 1, 100] },
  },
  {
    ...{ id: 1019, name: 'Corrugated board', chinese: '瓦楞纸板', picture: 'corrugated', thickness: 3 },
    ...{ burns: true, category: 'Paper' },
    ...{ cut: [80, 25], score: [10, 150], fill: [22, 260, 1, 80] },
  },
  {
    ...{ id: 1020, name: 'Denim', chinese: '牛仔布', picture: 'denim', thickness: 0.8 },
    ...{ burns: true, category: 'Fabric' },
    ...{ cut: [80, 30], score: [12, 150], fill: [25, 260, 1, 80], photo: [22, 280, 1, 80] },
  },
  {
    ...{ id: 1021, name: 'Cotton canvas', chinese: '帆布', picture: 'canvas', thickness: 0.6 },
    ...{ burns: true, category: 'Fabric' },
    ...{ cut: [70, 40], score: [10, 160], fill: [18, 280, 1, 80] },
  },
  {
    ...{ id: 1022, name: 'Stamp rubber', chinese: '印章橡胶', picture: 'rubber', thickness: 2.3 },
    ...{ category: 'Rubber', cut: [100, 6, 2], score: [40, 80], fill: [90, 120, 1, 120] },
  },
  {
    ...{ id: 1023, name: 'Acrylic, red 3 mm', chinese: '红色亚克力 3 mm', picture: 'acrylic-red', thickness: 3 },
    ...{ category: 'Plastic' },
    ...{ cut: [100, 2, 2], score: [35, 100], fill: [65, 180, 1, 120] },
  },
  {
    ...{ id: 1024, name: 'Aluminum, black', chinese: '黑色铝片', picture: 'aluminium-black', thickness: 1 },
    ...{ category: 'Metal', score: [40, 100], fill: [60, 160, 1, 160], photo: [50, 180, 1, 160] },
  },
  {
    ...{ id: 1030, name: 'Stainless 2 mm', chinese: '不锈钢 2 mm', picture: 'steel', thickness: 2 },
    ...{ category: 'Metal', cutMetal: [100, 22], markMetal: [15, 120] },
  },
  {
    ...{ id: 1031, name: 'Mild steel 1 mm', chinese: '低碳钢 1 mm', picture: 'mild-steel', thickness: 1 },
    ...{ category: 'Metal', cutMetal: [100, 70], markMetal: [12, 120] },
  },
  {
    ...{ id: 1032, name: 'Mild steel 3 mm', chinese: '低碳钢 3 mm', picture: 'mild-steel', thickness: 3 },
    ...{ category: 'Metal', cutMetal: [100, 14], markMetal: [12, 120] },
  },
  {
    ...{ id: 1033, name: 'Aluminum 2 mm', chinese: '铝板 2 mm', picture: 'aluminium', thickness: 2 },
    ...{ category: 'Metal', cutMetal: [100, 24], markMetal: [18, 120] },
  },
  {
    ...{ id: 1034, name: 'Brass 1 mm', chinese: '黄铜 1 mm', picture: 'brass', thickness: 1 },
    ...{ category: 'Metal', cutMetal: [100, 30], markMetal: [20, 110] },
  },
];
